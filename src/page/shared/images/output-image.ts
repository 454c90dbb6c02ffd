import { ask, type Bridge } from '../bridge.js';
import { phrase } from '../language/translate.js';

const MAX_IMAGE_BYTES = 10 * 1024 * 1024;

interface OutputImage {
  /** In the output folder. */
  path: string;
  /** Of the version that is meant. */
  sha256: string;
}

let last: Promise<unknown> = Promise.resolve();

/** The whole page loads one image at a time, in the order in which they were asked for. */
export function resolveOutputImage(api: Bridge, image: OutputImage, signal: AbortSignal): Promise<Blob> {
  const loading = last.then(() => load(api, image, signal));
  last = loading.catch(() => {}); // the one who asked hears of it, the next one goes on
  return loading;
}

async function load(api: Bridge, { path, sha256 }: OutputImage, signal: AbortSignal): Promise<Blob> {
  const chunks: Uint8Array<ArrayBuffer>[] = [];
  let offset = 0;
  let type: string | undefined;
  let cursor: string | undefined;
  for (;;) {
    signal.throwIfAborted();
    const reply = await ask(api, 'output.preview', { path, offset, ...(cursor && { cursor }) });
    signal.throwIfAborted();
    if (reply.sha256 !== sha256) throw new Error(phrase('This image has changed since the report was saved.'));
    if (reply.totalBytes > MAX_IMAGE_BYTES) throw new Error(phrase('Image exceeds the 10 MiB limit.'));
    if (reply.totalBytes === 0) throw new Error(phrase('This image is empty.'));

    const chunk = Uint8Array.from(atob(reply.base64), (character) => character.charCodeAt(0));
    type ??= rasterMime(chunk);
    if (offset === 0 && type !== reply.mime) throw new Error(phrase('Use a PNG, JPEG or WebP image.'));
    if (type !== reply.mime || offset + chunk.length > MAX_IMAGE_BYTES)
      throw new Error(phrase('Invalid image preview.'));
    chunks.push(chunk);
    offset += chunk.length;

    if (reply.complete) {
      if (offset !== reply.totalBytes) throw new Error(phrase('Incomplete image preview.'));
      return new Blob(chunks, { type });
    }
    const isInStep = reply.nextOffset === offset && chunk.length > 0 && (cursor ?? reply.cursor) === reply.cursor;
    if (!isInStep) throw new Error(phrase('Invalid image preview cursor.'));
    cursor = reply.cursor;
  }
}

const signatures: readonly (readonly [mime: string, isStart: (text: string) => boolean])[] = [
  ['image/png', (text) => text.startsWith('\x89PNG\r\n\x1a\n')],
  ['image/jpeg', (text) => text.startsWith('\xff\xd8\xff')],
  ['image/webp', (text) => text.startsWith('RIFF') && text.startsWith('WEBP', 8)],
];

/** What the first bytes say, whatever the file is called. */
export function rasterMime(bytes: Uint8Array): string | undefined {
  const start = String.fromCharCode(...bytes.subarray(0, 12));
  return signatures.find(([, isStart]) => isStart(start))?.[0];
}
