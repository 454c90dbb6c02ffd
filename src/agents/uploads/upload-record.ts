import { readdir, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { z } from 'zod';
import { MAX_UPLOAD_BYTES, UploadBeginSchema, UploadStateSchema } from '../../contracts/agents/uploads.js';
import { UuidSchema } from '../../contracts/identifiers.js';
import { Refusal } from '../../contracts/operation.js';
import { text } from '../../contracts/text.js';
import { atomicFile, sweepStaged } from '../../kernel/atomic-file.js';
import { StoredFileError } from '../../kernel/json-store.js';
import { managedPath } from '../../kernel/managed-path.js';
import { textFile } from '../../kernel/text-file.js';

export const UploadSchema = UploadBeginSchema.extend({
  uploadId: UuidSchema,
  createdAt: z.number(),
  state: UploadStateSchema,
  /** What has arrived so far. */
  content: text(0, MAX_UPLOAD_BYTES),
});
export type UploadSchema = z.output<typeof UploadSchema>;

/** A text can grow to six times its size as JSON. */
const MAX_RECORD_BYTES = 7 * 2 ** 20;

/** Where the record of an upload is kept, in a folder that holds nothing else. */
export const uploadPath = (directory: string, uploadId: string): Promise<string> =>
  managedPath(directory, `.ruravo/uploads/${uploadId}.json`, true);

export const writeUpload = (path: string, upload: UploadSchema): Promise<void> =>
  atomicFile(path, JSON.stringify(upload));

export async function readUpload(path: string): Promise<UploadSchema> {
  const text = await textFile(path, MAX_RECORD_BYTES);
  if (text === null) throw new Refusal('AGENT_NOT_FOUND', 'Upload not found or expired.');
  try {
    return UploadSchema.parse(JSON.parse(text));
  } catch (cause) {
    throw new StoredFileError('invalid', `${path} is not valid.`, [], { cause });
  }
}

const MAX_AGE_MS = 86_400_000;

/**
 * Removes what is older than a day, and gives the number of uploads that are left beside `path`. Of `max`, finished ones make
 * room, the oldest first: their record only answers a commit that is repeated.
 */
export async function sweepUploads(path: string, max: number): Promise<number> {
  await sweepStaged(path);
  const folder = dirname(path);
  const left: { file: string; state: UploadSchema['state']; createdAt: number }[] = [];
  for (const name of await readdir(folder)) {
    if (!/^[0-9a-f-]+\.json$/.test(name)) throw new Refusal('AGENT_INVALID', 'Unexpected upload storage entry.');
    const file = join(folder, name);
    const { state, createdAt } = await readUpload(file);
    if (state !== 'committing' && Date.now() - createdAt > MAX_AGE_MS) await rm(file);
    else left.push({ file, state, createdAt });
  }
  const finished = left.filter(({ state }) => state === 'committed').sort((a, b) => a.createdAt - b.createdAt);
  const gone = finished.slice(0, Math.max(0, left.length + 1 - max));
  for (const { file } of gone) await rm(file);
  return left.length - gone.length;
}
