import type { Answer } from './answer-stream.js';

const FIRST_WAIT_MS = 2000;
const LONGEST_PAUSE_MS = 60_000;
/** All waits together. A provider may ask for five minutes at once. */
const PATIENCE_MS = 6 * 60_000;
/** Each answer that breaks off has cost something. */
const BROKEN_ANSWERS = 3;

/** Decides about requests that fail one after the other. */
export class Patience {
  private failures = 0;
  private waited = 0;

  constructor(private readonly retries: number) {}

  /** How long to wait until the request is repeated; undefined when that makes no sense. */
  waitAfter({ message, retryable, retryAfterMs = 0 }: Answer): number | undefined {
    const most = retryable === 'once' ? 1 : message.content.length > 0 ? BROKEN_ANSWERS : this.retries;
    if (!retryable || this.failures >= Math.min(most, this.retries)) return undefined;
    const pause = Math.min(FIRST_WAIT_MS * 2 ** this.failures, LONGEST_PAUSE_MS) * (1 + Math.random() / 4);
    const wait = retryable === 'once' ? 0 : Math.max(pause, retryAfterMs);
    if (this.waited + wait > PATIENCE_MS) return undefined;
    this.failures++;
    this.waited += wait;
    return wait;
  }
}
