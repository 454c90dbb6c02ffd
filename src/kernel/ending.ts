interface EndingTerms {
  readonly signal?: AbortSignal | undefined;
  readonly timeoutMs: number;
  /** The reason when the time is up. */
  readonly late?: unknown;
  /** The reason when the caller stops the work; that of the caller's signal without it. */
  readonly stopped?: unknown;
}

/** Ends work with its caller, when its time is up, or by `end`: the first reason counts. Whoever makes one releases it. */
export class Ending {
  readonly #controller = new AbortController();
  readonly signal = this.#controller.signal;
  readonly release: () => void;

  constructor({ signal: caller, timeoutMs, late, stopped }: EndingTerms) {
    const timeIsUp = () => this.end(late ?? new DOMException('The time is up.', 'TimeoutError'));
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

/** For work that ends with its owner, and with its caller if that one gives a signal. */
export const eitherSignal = (owner: AbortSignal, caller: AbortSignal | undefined): AbortSignal =>
  caller ? AbortSignal.any([owner, caller]) : owner;
