import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { IgnoreRules } from './ignore.js';

const LEFT_OUT = new Set(['.git', 'node_modules']);
/** Folders whose files are on no disk; some of these have no end. */
const VIRTUAL = new Set(['/proc', '/sys', '/dev']);

/**
 * All files below a folder in a stable order, without .git, node_modules and what .gitignore leaves out. A path that is
 * named itself is never left out. Links to files are given, links to folders not followed.
 */
export async function* walkFiles(start: string, signal?: AbortSignal): AsyncGenerator<string> {
  if (!(await stat(start)).isDirectory()) {
    yield start;
    return;
  }
  const open = [{ path: start, isFolder: true, rules: await IgnoreRules.of(start) }];
  for (let next = open.pop(); next; next = open.pop()) {
    signal?.throwIfAborted();
    const { path, isFolder } = next;
    if (!isFolder) {
      yield path;
      continue;
    }
    const entries = await readdir(path, { withFileTypes: true }).catch((error) => {
      if (path === start) throw error;
      return []; // a search goes on past folders that it may not read
    });
    const hasRules = path !== start && entries.some((entry) => entry.name === '.gitignore');
    const rules = hasRules ? await next.rules.below(path) : next.rules;
    entries.sort((one, other) => (one.name < other.name ? 1 : -1)); // the last one is taken first
    for (const entry of entries) {
      const child = { path: join(path, entry.name), isFolder: entry.isDirectory(), rules };
      if (LEFT_OUT.has(entry.name) || VIRTUAL.has(child.path) || rules.ignores(child.path, child.isFolder)) continue;
      if (child.isFolder || entry.isFile() || (entry.isSymbolicLink() && (await isFile(child.path)))) open.push(child);
    }
  }
}

const isFile = (path: string) =>
  stat(path).then(
    (status) => status.isFile(),
    () => false,
  );
