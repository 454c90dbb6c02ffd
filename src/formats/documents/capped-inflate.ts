import { inflateSync } from 'node:zlib';
import { failedWith } from '../../kernel/errors.js';

/** For a whole document. Maps and plans that are drawn in lines need a hundred megabytes. */
const MAX_BYTES = 200_000_000;

/**
 * Replaces, for this thread, what the PDF reader unpacks with: that would unpack ten megabytes into ten gigabytes. What
 * grows too large never comes, since the reader would go on with means of its own; `onTooLarge` has to end the work.
 */
export function capInflate(onTooLarge: () => void): void {
  let room = MAX_BYTES;
  globalThis.DecompressionStream = class {
    readonly readable: ReadableStream<Uint8Array<ArrayBuffer>>;
    readonly writable: WritableStream<BufferSource>;

    constructor(format: string) {
      if (format !== 'deflate') throw new TypeError(`${format} is not unpacked here.`);
      const chunks: Uint8Array[] = [];
      let output: ReadableStreamDefaultController<Uint8Array<ArrayBuffer>> | undefined;
      this.readable = new ReadableStream({
        start(controller) {
          output = controller;
        },
      });
      this.writable = new WritableStream({
        write: (chunk) => void chunks.push(chunk as Uint8Array),
        close() {
          try {
            const bytes = inflateSync(Buffer.concat(chunks), { maxOutputLength: room, chunkSize: 1_000_000 });
            room -= bytes.length;
            output?.enqueue(bytes);
            output?.close();
          } catch (error) {
            if (failedWith(error, 'ERR_BUFFER_TOO_LARGE')) onTooLarge();
            else output?.error(error);
          }
        },
      });
    }
  };
}
