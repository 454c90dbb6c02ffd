import { StringDecoder } from 'node:string_decoder';
import { cutText } from '../../kernel/text.js';

const MAX_BYTES = 30_000;
const MAX_LINES = 1_000;
const NOTICE = '\n[Bash output truncated; narrow the command.]\n';

/** Passes on what both pipes of a command say, up to a limit for both together. Never half a character. */
export class OutputBudget {
  #bytes = 0;
  #lines = 0;
  #isSpent = false;
  readonly #decoders = { stdout: new StringDecoder(), stderr: new StringDecoder() };

  constructor(private readonly sink: (piece: Uint8Array) => void) {}

  readonly add = (piece: Uint8Array, pipe: 'stdout' | 'stderr'): void => {
    if (this.#isSpent) return;
    const text = this.#decoders[pipe].write(Buffer.from(piece));
    const lines = text.slice(0, endOfLines(text, MAX_LINES - this.#lines));
    const taken = cutText(lines, { bytes: MAX_BYTES - this.#bytes });
    this.#bytes += Buffer.byteLength(taken);
    this.#lines += taken.split('\n').length - 1;
    this.#isSpent = taken.length < text.length;
    this.sink(Buffer.from(this.#isSpent ? taken + NOTICE : taken));
  };
}

function endOfLines(text: string, count: number): number {
  let end = 0;
  for (let line = 0; line < count; line++) {
    end = text.indexOf('\n', end) + 1;
    if (end === 0) return text.length;
  }
  return end;
}
