import { randomUUID } from 'node:crypto';
import { realpath, rm } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join } from 'node:path';
import { Refusal } from '../contracts/operation.js';
import { copyNewFile, moveOver } from '../kernel/atomic-file.js';
import { isInside } from '../kernel/canonical-path.js';
import { entryAt } from '../kernel/managed-path.js';
import { pathRefusal } from '../kernel/output-root.js';
import type { OutputFolder } from './output-folder.js';

/** Copies an output to a place of the user's own, where it may replace a file. Gives that place. */
export async function copyOut(folder: OutputFolder, path: string, destination: string): Promise<string> {
  const { absolute } = await folder.file(path);
  if (!isAbsolute(destination)) throw new Refusal('INVALID_REQUEST', 'Choose an absolute destination path.');
  const target = join(await realpath(dirname(destination)), basename(destination));
  if (isInside(folder.root, target)) {
    throw new Refusal('OUTPUT_PATH_INVALID', 'Save the copy outside the Output folder.');
  }
  if ((await entryAt(target))?.isSymbolicLink()) throw pathRefusal();

  const staged = join(dirname(target), `.stage-${randomUUID()}`);
  try {
    await copyNewFile(absolute, staged);
    await moveOver(staged, target);
  } catch (error) {
    await rm(staged, { force: true });
    throw error;
  }
  return target;
}
