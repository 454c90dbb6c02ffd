import { readdir } from 'node:fs/promises';
import { skillMetadata } from '../formats/skill-metadata.js';
import { isStaged } from '../kernel/atomic-file.js';
import { AgentStoreError } from '../kernel/errors.js';
import { managedEntry } from '../kernel/managed-path.js';
import { stampOf } from '../kernel/regular-file.js';
import { textFile } from '../kernel/text-file.js';

const MAX_FILES = 256;
const MAX_BYTES = 4 * 2 ** 20;

const invalid = (detail: string) => new AgentStoreError('AGENT_INVALID', detail);

/** A file that shapes how the agent works. */
export interface ResourceFile {
  readonly path: string;
  /** The same, from the root of the disk. */
  readonly file: string;
  readonly stamp: string;
}

/** The instructions, skills and scripts in an agent's folder, always in the same order. A link among them is refused. */
export async function listResourceFiles(directory: string): Promise<ResourceFile[]> {
  const files: ResourceFile[] = [];
  for await (const file of resourceFiles(directory)) {
    if (files.length === MAX_FILES) throw invalid(`An Agent supports at most ${MAX_FILES} resource files.`);
    files.push(file);
  }
  return files;
}

/** The text of one of them, or null when an editor has just taken it away. */
export const resourceText = ({ path, file }: ResourceFile): Promise<string | null> =>
  textFile(file).catch(naming(path));

/** One of many files is at fault: its owner has to know which. */
const naming = (path: string) => (error: unknown) => {
  throw error instanceof AgentStoreError ? new AgentStoreError(error.code, error.detail, [path]) : error;
};

/** The texts of all these files, checked: an agent does not run with half of what its owner has written. */
export async function readResourceFiles(directory: string): Promise<Map<string, string>> {
  const texts = new Map<string, string>();
  let bytes = 0;
  for await (const file of resourceFiles(directory)) {
    const { path } = file;
    const text = await resourceText(file);
    if (text === null) continue;
    bytes += Buffer.byteLength(text);
    if (bytes > MAX_BYTES || texts.size === MAX_FILES) {
      throw invalid('Agent resources exceed the 4 MiB/256 file snapshot limit.');
    }
    if (path.endsWith('/SKILL.md')) requireSkillMetadata(path, text);
    texts.set(path, text);
  }
  if (!texts.has('AGENTS.md')) throw invalid('Agent instructions resource is missing.');
  return texts;
}

/** Knows which agents' files `readResourceFiles` accepts. It reads them again only when one has changed. */
export class ResourceFileChecks {
  /** The stamps of the files that were accepted, by the agent's folder. */
  readonly #accepted = new Map<string, string>();

  async accepts(directory: string): Promise<boolean> {
    try {
      // Taken before the texts are read: a change in between shows at the next check.
      const found = JSON.stringify(await listResourceFiles(directory));
      if (this.#accepted.get(directory) !== found) {
        await readResourceFiles(directory);
        this.#accepted.set(directory, found);
      }
      return true;
    } catch {
      return false; // whoever reads the files hears why
    }
  }
}

function requireSkillMetadata(path: string, text: string): void {
  try {
    skillMetadata(path, text);
  } catch (cause) {
    const detail = 'Skill metadata is invalid; name and description must be nonempty strings.';
    throw Object.assign(new AgentStoreError('AGENT_INVALID', detail, [path]), { cause });
  }
}

async function* resourceFiles(directory: string): AsyncGenerator<ResourceFile> {
  for (const path of ['AGENTS.md', 'skills', 'scripts']) yield* filesAt(directory, path);
}

async function* filesAt(directory: string, path: string): AsyncGenerator<ResourceFile> {
  const { path: file, entry } = await managedEntry(directory, path).catch(naming(path));
  if (!entry) return;
  if (!entry.isDirectory()) return yield { path, file, stamp: stampOf(entry) };
  for (const name of (await readdir(file)).sort()) {
    if (!isStaged(name)) yield* filesAt(directory, `${path}/${name}`);
  }
}
