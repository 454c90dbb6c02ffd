import { isUtf8 } from 'node:buffer';
import { setImmediate as nextTurn } from 'node:timers/promises';

/** A file's bytes: at once, or in pieces when there may be too many of them to hold. */
export type FileContent = Uint8Array | AsyncIterable<Uint8Array>;

const PIECE = 64 * 1024;

/** Pieces small enough that whoever works through them leaves the event loop free in between. */
export async function* piecesOf(content: FileContent, signal?: AbortSignal): AsyncGenerator<Uint8Array> {
  for await (const part of content instanceof Uint8Array ? [content] : content) {
    for (let start = 0; start < part.length; start += PIECE) {
      if (start > 0) await nextTurn();
      signal?.throwIfAborted();
      yield part.subarray(start, start + PIECE);
    }
  }
}

/** `piecesOf` for a text, in UTF-8 whatever its byte-order mark says. */
export async function* textPiecesOf(content: FileContent, signal?: AbortSignal): AsyncGenerator<Uint8Array> {
  let decoder: TextDecoder | undefined;
  let isStart = true;
  for await (const piece of piecesOf(content, signal)) {
    if (isStart) decoder = utf16Decoder(piece);
    isStart = false;
    yield decoder ? Buffer.from(decoder.decode(piece, { stream: true })) : piece;
  }
}

/** A text as UTF-8, whatever its byte-order mark says, or as it looks without one; other content as it is. */
export function toUtf8(bytes: Buffer): Buffer {
  const decoder = utf16Decoder(bytes) ?? (isLatin1(bytes) ? new TextDecoder('windows-1252') : undefined);
  return decoder ? Buffer.from(decoder.decode(bytes)) : bytes;
}

/** Whether the bytes are text, but none of their letters outside ASCII is one in UTF-8. */
const isLatin1 = (bytes: Buffer): boolean =>
  !isUtf8(bytes) && !bytes.includes(0) && !/[\u0080-\ufffc]/.test(bytes.toString());

function utf16Decoder([first, second]: Uint8Array): TextDecoder | undefined {
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le');
  return first === 0xfe && second === 0xff ? new TextDecoder('utf-16be') : undefined;
}

/** The whole content, or undefined when it is longer than `limit`. */
export async function collect(
  content: FileContent,
  limit: number,
  signal?: AbortSignal,
): Promise<Uint8Array | undefined> {
  const pieces: Uint8Array[] = [];
  let size = 0;
  for await (const piece of piecesOf(content, signal)) {
    size += piece.length;
    if (size > limit) return undefined;
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}

/** What a file is when it is not text, told by its first bytes; undefined for text. */
export function binaryKind(start: Uint8Array): string | undefined {
  if (utf16Decoder(start)) return undefined;
  const head = Buffer.from(start.buffer, start.byteOffset, Math.min(start.length, 8192));
  if (head.subarray(0, 5).equals(Buffer.from('%PDF-'))) return 'a PDF document';
  if (head.subarray(0, 4).equals(Buffer.from('PK\x03\x04'))) return 'a ZIP archive or an Office document';
  return head.includes(0) ? 'a binary file' : undefined;
}
