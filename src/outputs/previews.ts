import { extname } from 'node:path';
import { Refusal } from '../contracts/operation.js';
import type { OutputPreviewResultSchema, OutputPreviewSchema } from '../contracts/outputs/output-reading.js';
import type { OutputAttributionSchema, OutputWriteResultSchema } from '../contracts/outputs/output-result.js';
import { Held } from '../kernel/held.js';
import { sha256 } from '../kernel/json.js';
import { FileRefused, readRegularFile } from '../kernel/regular-file.js';
import { MAX_BINARY_OUTPUT_BYTES } from './limits.js';
import { missingFile, type OutputFolder } from './output-folder.js';
import { withinReply } from './within-reply.js';

interface Snapshot {
  readonly root: string;
  readonly path: string;
  readonly mime: string;
  readonly bytes: Buffer;
  readonly sha256: string;
  readonly attribution: OutputAttributionSchema | null;
}

const types = new Map([
  ['.html', 'text/html'],
  ['.htm', 'text/html'],
  ['.md', 'text/markdown'],
  ['.markdown', 'text/markdown'],
  ['.txt', 'text/plain'],
  ['.json', 'text/plain'],
  ['.csv', 'text/plain'],
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.gif', 'image/gif'],
  ['.webp', 'image/webp'],
  ['.avif', 'image/avif'],
  ['.bmp', 'image/bmp'],
  ['.svg', 'image/svg+xml'],
  ['.ico', 'image/x-icon'],
]);

const CHUNK_BYTES = 4_096;

/** The bytes of files that a window can show, in chunks of one and the same version. */
export class Previews {
  /** Each holds a whole file. */
  readonly #snapshots = new Held<Snapshot>({ count: 8 });

  async preview(folder: OutputFolder, input: OutputPreviewSchema): Promise<OutputPreviewResultSchema> {
    const { path, offset } = input;
    const { path: absolute } = await folder.find(path);
    const cursor = input.cursor ?? this.#snapshots.hold(await takeSnapshot(folder, path, absolute, offset));
    const snapshot = this.#snapshots.find(cursor);
    if (snapshot?.path !== path || snapshot.root !== folder.root)
      refuse('Preview expired or changed. Reload the file.');
    const { bytes, mime, sha256, attribution } = snapshot;
    if (offset > bytes.length) refuse('Preview offset exceeds file size.');
    const end = Math.min(offset + CHUNK_BYTES, bytes.length);
    const complete = end === bytes.length;
    return withinReply({
      path,
      mime,
      base64: bytes.toString('base64', offset, end),
      totalBytes: bytes.length,
      sha256,
      cursor,
      nextOffset: complete ? null : end,
      complete,
      attribution,
    });
  }

  forget(): void {
    this.#snapshots.forget();
  }
}

async function takeSnapshot(folder: OutputFolder, path: string, absolute: string, offset: number): Promise<Snapshot> {
  if (offset !== 0) refuse('Start a preview at offset zero.');
  const mime = types.get(extname(path).toLowerCase()) ?? refuse('Preview is not supported for this file type.');
  const file = await readRegularFile(absolute, MAX_BINARY_OUTPUT_BYTES).catch((error) => {
    if (error instanceof FileRefused) refuse('Preview requires a regular file no larger than 10 MiB.');
    throw error;
  });
  const { bytes } = file ?? missingFile();
  if (bytes.length > MAX_BINARY_OUTPUT_BYTES) refuse('File exceeds the 10 MiB preview limit.');
  const digest = sha256(bytes);
  const known = (await folder.manifest.readIfPossible()).files.get(path);
  const attribution = known?.sha256 === digest ? known.attribution : withoutMaker(known);
  return { root: folder.root, path, mime, bytes, sha256: digest, attribution };
}

/** Nobody knows who has changed a file beside the store, but much in it is still from where it was. */
function withoutMaker(known: OutputWriteResultSchema | undefined): Snapshot['attribution'] {
  const { connectionSources } = known?.attribution ?? {};
  return connectionSources?.length ? { connectionSources, source: 'user', agentId: null, executionId: null } : null;
}

function refuse(detail: string): never {
  throw new Refusal('INVALID_REQUEST', detail);
}
