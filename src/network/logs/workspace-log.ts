import { realpath } from 'node:fs/promises';
import { isAbsolute, join, relative, win32 } from 'node:path';
import { isInside } from '../../kernel/canonical-path.js';
import { FileRefused, readRegularFile } from '../../kernel/regular-file.js';
import { refused } from '../refusal.js';
import { MAX_INPUT_BYTES } from './analysis/analyse.js';
import { analysisFailed } from './refusals.js';

export interface WorkspaceLog {
  readonly path: string;
  /** Throws when whoever asks must not read this file, whose real path it gets. */
  readonly permit?: (file: string) => Promise<void>;
}

/** The bytes of a log that lies among the user's own files. Links lead to it only from there, and only to such a file. */
export async function readWorkspaceLog(workspace: string, { path, permit }: WorkspaceLog): Promise<Uint8Array> {
  refuseOtherFiles(path);
  const file = await realpath(join(workspace, path));
  if (!isInside(workspace, file)) throw refused('Input resolves outside this workspace.');
  refuseOtherFiles(relative(workspace, file));
  await permit?.(file);
  const read = await readRegularFile(file, MAX_INPUT_BYTES).catch((error) => {
    throw error instanceof FileRefused ? analysisFailed() : error;
  });
  if (!read) throw new Error(`${path} is gone.`);
  return read.bytes;
}

function refuseOtherFiles(path: string): void {
  const segments = path.toLowerCase().split(/[\\/]/); // many disks ignore case
  const isPrivate = (segment: string) => segment.startsWith('.') || ['agents', 'node_modules'].includes(segment);
  if (isAbsolute(path) || win32.isAbsolute(path) || segments.some(isPrivate) || !/\.(log|txt)$/.test(path)) {
    throw refused('Use an authorized workspace-relative .log/.txt input, outside private/Agent folders.');
  }
}
