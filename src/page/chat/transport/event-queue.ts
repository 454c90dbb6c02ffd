import type { ExecutionEvent } from '../../../contracts/executions/execution-event.js';
import type { Bridge } from '../../shared/bridge.js';
import type { ChatEvent } from './chat-event.js';

type QueuedEvent = ExecutionEvent | Extract<ChatEvent, { type: 'written' }>;

const FRAME_MS = 16;
/** A hidden window takes its time, which says nothing of the drawing. */
const MAX_PAUSE_MS = 3_000;

/**
 * What the host says of one execution, in order. The words of one frame come as one event: more of them would only be
 * painted over.
 */
export class EventQueue {
  #events: QueuedEvent[] = [];
  #executionId: string | undefined;
  #onArrival = (_event: ExecutionEvent) => {};
  #lastWords = Number.NEGATIVE_INFINITY;
  /** How long the page was busy with the last words. */
  #drawingMs = 0;
  /** Ends the listening. */
  readonly close: () => void;

  /** Listens from now on, to every execution until `only` names the one. */
  constructor(api: Bridge) {
    this.close = api.onExecutionEvent((event) => {
      if (this.#executionId !== undefined && event.executionId !== this.#executionId) return;
      this.#events.push(event);
      this.#onArrival(event);
    });
  }

  only(executionId: string): void {
    this.#executionId = executionId;
    this.#events = this.#events.filter((event) => event.executionId === executionId);
  }

  /** Puts an event behind those that have come so far, and takes out the words that it repeats. */
  replaceWords(written: QueuedEvent): void {
    this.#events = [...this.#events.filter(({ type }) => type !== 'text'), written];
  }

  /** Undefined after so much silence. */
  async next(silenceMs: number): Promise<QueuedEvent | undefined> {
    if (!this.#events.length) await this.#arrival(silenceMs, () => true);
    // What takes long to draw, such as very long code, is drawn less often: the user wants to type and scroll meanwhile.
    const pauseMs = Math.min(MAX_PAUSE_MS, Math.max(FRAME_MS, 3 * this.#drawingMs));
    const early = this.#lastWords + pauseMs - performance.now();
    if (early > 0 && this.#events.length && this.#events.every(isWords)) {
      // Anything else ends this wait, since the timers of a hidden window can take a minute.
      await this.#arrival(early, (event) => !isWords(event));
    }
    let event = this.#events.shift();
    if (!event || !isWords(event)) return event;
    const now = performance.now();
    this.#lastWords = now;
    setTimeout(() => {
      this.#drawingMs = performance.now() - now;
    });
    for (let more = joined(event, this.#events[0]); more; more = joined(event, this.#events[0])) {
      event = more;
      this.#events.shift();
    }
    return event;
  }

  #arrival(waitMs: number, isAwaited: (event: ExecutionEvent) => boolean): Promise<void> {
    return new Promise((resolve) => {
      const timer = setTimeout(resolve, waitMs);
      this.#onArrival = (event) => {
        if (!isAwaited(event)) return;
        clearTimeout(timer);
        resolve();
      };
    });
  }
}

const isWords = (event: QueuedEvent): boolean =>
  event.type === 'text' || (event.type === 'thinking' && event.phase === 'delta');

/** Undefined when the second does not continue the first. */
function joined(first: QueuedEvent, second: QueuedEvent | undefined): QueuedEvent | undefined {
  if (first.type === 'text' && second?.type === 'text' && first.messageId === second.messageId) {
    return { ...first, delta: first.delta + second.delta };
  }
  if (first.type === 'thinking' && second?.type === 'thinking' && first.messageId === second.messageId) {
    return isWords(second) ? { ...first, text: first.text + second.text } : undefined;
  }
  return undefined;
}
