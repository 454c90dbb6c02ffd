/** No answer has an event of that size, and whoever reads the stream gathers each one whole. */
const MAX_EVENT_BYTES = 64 * 2 ** 20;
const SILENCE_MS = 60_000;

const LINE_FEED = 10;

/** Tells once of each minute in which nothing comes. */
export class SilenceWatch {
  private readonly timer: NodeJS.Timeout;

  constructor(tell: () => void = () => {}) {
    this.timer = setTimeout(tell, SILENCE_MS).unref();
  }

  heard(): void {
    this.timer.refresh();
  }

  end(): void {
    clearTimeout(this.timer);
  }
}

/** The body as it comes. It fails at an event that would fill the memory. */
export function watchedBody(body: ReadableStream<Uint8Array>, silence: SilenceWatch): ReadableStream<Uint8Array> {
  const reader = body.getReader();
  let unended = 0;
  return new ReadableStream<Uint8Array>({
    async pull(controller) {
      try {
        const { done, value } = await reader.read();
        if (!done) {
          silence.heard();
          unended = endsEvent(value) ? 0 : unended + value.length;
          if (unended <= MAX_EVENT_BYTES) return controller.enqueue(value);
          void reader.cancel().catch(() => {}); // nobody waits for the rest
          throw new Error('The provider sent more than 64 MB without an end.');
        }
        silence.end();
        controller.close();
      } catch (error) {
        silence.end();
        throw error;
      }
    },
    cancel(reason) {
      silence.end();
      return reader.cancel(reason);
    },
  });
}

/** Events end with an empty line. */
function endsEvent({ buffer, byteOffset, length }: Uint8Array): boolean {
  const bytes = Buffer.from(buffer, byteOffset, length);
  return bytes[0] === LINE_FEED || bytes.includes('\n\n') || bytes.includes('\n\r\n');
}

/** At most so many bytes of a body. */
export async function beginningOf(body: ReadableStream<Uint8Array>, limit = MAX_EVENT_BYTES): Promise<string> {
  const pieces: Uint8Array[] = [];
  let room = limit;
  for await (const piece of body) {
    pieces.push(piece.subarray(0, room));
    room -= piece.length;
    if (room <= 0) break;
  }
  return Buffer.concat(pieces).toString('utf8');
}
