import { stripVTControlCharacters } from 'node:util';
import { MAX_BYTES, MAX_LINES } from './limits.js';

/** Keeps the end of a command's output, where errors and results stand, in bounded memory. */
export class OutputTail {
  private readonly kept: Uint8Array[] = [];
  private keptBytes = 0;
  private totalBytes = 0;

  readonly add = (piece: Uint8Array): void => {
    this.kept.push(piece);
    this.keptBytes += piece.length;
    this.totalBytes += piece.length;
    for (let first = this.kept[0]; first && this.keptBytes - first.length >= MAX_BYTES; first = this.kept[0]) {
      this.keptBytes -= first.length;
      this.kept.shift();
    }
  };

  /** Readable text, and how many bytes there were in all when it isn't the whole output. */
  result(): { readonly text: string; readonly cutFrom?: number } {
    const bytes = Buffer.concat(this.kept).subarray(-MAX_BYTES);
    const whole = bytes.length === this.totalBytes;
    const text = stripVTControlCharacters(new TextDecoder().decode(whole ? bytes : fromBoundary(bytes)));
    const lines = text.replaceAll('\r\n', '\n').split('\n').map(asSeen);
    const shown = lines.slice(-MAX_LINES - 1); // the last one is empty after a final line feed
    const isCut = !whole || shown.length < lines.length;
    return { text: shown.join('\n'), cutFrom: isCut ? this.totalBytes : undefined };
  }
}

/** Progress bars write one line over and over; a terminal shows the last state. */
const asSeen = (line: string) => line.slice(line.lastIndexOf('\r', line.length - 2) + 1).replace(/[^\P{Cc}\t]/gu, '');

/** Begins with the next line, or in an endless line with the next character. */
function fromBoundary(bytes: Buffer): Buffer {
  const line = bytes.indexOf(10) + 1;
  return bytes.subarray(line > 0 && line < bytes.length ? line : bytes.findIndex((byte) => (byte & 0xc0) !== 0x80));
}
