import { lstat, mkdir, rm, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { readJson } from '../json.js';
import { moveOver } from '../move-over.js';
import { readRegularFile } from '../regular-file.js';

const isMissing = (error: unknown) => error instanceof Error && 'code' in error && error.code === 'ENOENT';

/** The JSON value of a file, or undefined when there is none. A damaged file is refused by name and left as it is. */
export async function readPrivateJson(path: string): Promise<unknown> {
  let text: string;
  try {
    text = (await readRegularFile(path)).toString();
  } catch (cause) {
    if (isMissing(cause)) return undefined;
    throw new Error(`${path} cannot be read.`, { cause });
  }
  const value = readJson(text);
  // The parser's own message would quote the text, which may hold a key.
  if (value === undefined) throw new Error(`${path} is damaged: it is not valid JSON. Mend it or move it away.`);
  return value;
}

/**
 * Readers find the old content or the new, never a part of it. Only the owner may read the file. Call it with the file
 * locked: then a staged file that is already there was left by a process that was killed.
 */
export async function writePrivateJson(path: string, value: unknown): Promise<void> {
  await mkdir(dirname(path), { recursive: true, mode: 0o700 });
  const entry = await lstat(path).catch((error: unknown) => {
    if (isMissing(error)) return undefined;
    throw error;
  });
  if (entry?.isSymbolicLink()) throw new Error(`${path} is a symbolic link and was not replaced.`);
  const staged = `${path}.tmp`;
  await rm(staged, { force: true });
  try {
    await writeFile(staged, `${JSON.stringify(value, null, 2)}\n`, { mode: 0o600, flag: 'wx', flush: true });
    await moveOver(staged, path);
  } catch (error) {
    await rm(staged, { force: true });
    throw error;
  }
}
