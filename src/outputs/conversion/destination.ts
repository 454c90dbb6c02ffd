import { lstat, realpath } from 'node:fs/promises';
import { basename, dirname, extname, isAbsolute, join } from 'node:path';
import { Refusal } from '../../contracts/operation.js';
import type { ReportFormat } from '../../contracts/outputs/conversion.js';
import { canonicalPath, isInside } from '../../kernel/canonical-path.js';
import { isMissing } from '../../kernel/errors.js';

export const refuse = (detail: string): never => {
  throw new Refusal('OUTPUT_WRITE_FAILED', detail);
};

/** Where a report may be saved, with links resolved: outside the `managed` folders, at a place that is free. */
export async function freeDestination(
  destination: string,
  format: ReportFormat,
  managed: readonly string[],
): Promise<string> {
  if (!isAbsolute(destination) || extname(destination).toLowerCase() !== `.${format}`) {
    return refuse('Choose an absolute destination with the selected HTML or PDF extension.');
  }
  const target = join(await realpath(dirname(destination)), basename(destination));
  const folders = await Promise.all(managed.map(canonicalPath));
  if (folders.some((folder) => isInside(folder, target))) {
    return refuse('Choose a download location outside the managed workspace.');
  }
  const taken = await lstat(target).catch((error) => {
    if (!isMissing(error)) throw error;
  });
  return taken ? refuse('A file already exists at the destination. Choose a new file name.') : target;
}
