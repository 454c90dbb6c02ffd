interface DeadlineTerms {
  readonly signal?: AbortSignal | undefined;
  readonly timeoutMs: number;
  /** The reason when the time is up. */
  readonly late?: unknown;
  /** The reason when the caller stops the work; that of the caller's signal without it. */
  readonly stopped?: unknown;
}

/** Ends work with its caller, when its time is up, or by `end`: the first reason counts. Whoever makes one releases it. */
export class Deadline {
  readonly #controller = new AbortController();
  readonly signal = this.#controller.signal;
  readonly release: () => void;

  constructor({ signal: caller, timeoutMs, late, stopped }: DeadlineTerms) {
    const timeIsUp = () => this.end(late ?? timeout());
    const stop = () => this.end(stopped ?? caller?.reason);
    // `AbortSignal.any` over a signal of `AbortSignal.timeout` may never fire: Node 20 can collect that one before.
    const timer = setTimeout(timeIsUp, timeoutMs);
    this.release = () => {
      clearTimeout(timer);
      caller?.removeEventListener('abort', stop);
    };
    caller?.addEventListener('abort', stop, { once: true });
    if (caller?.aborted) stop();
  }

  end(reason?: unknown): void {
    this.release();
    this.#controller.abort(reason);
  }
}

const timeout = (words = 'The time is up.') => new DOMException(words, 'TimeoutError');

interface TimeLimit {
  readonly signal?: AbortSignal | undefined;
  readonly timeoutMs: number;
  /** What is said when the time is up. */
  readonly late?: string;
}

/** Gives the work a signal that fires with the caller's, and when the time is up. */
export async function withinTime<Result>(
  { late, ...terms }: TimeLimit,
  work: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const deadline = new Deadline({ ...terms, late: timeout(late) });
  try {
    return await work(deadline.signal);
  } finally {
    deadline.release();
  }
}

/** For work that ends with its owner, and with its caller if that one gives a signal. */
export const eitherSignal = (owner: AbortSignal, caller: AbortSignal | undefined): AbortSignal =>
  caller ? AbortSignal.any([owner, caller]) : owner;
