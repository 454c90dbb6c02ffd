type OnAnswer<Data> = (answer: PromiseSettledResult<Data>) => void;

/** Reads again and again, never twice at the same time. */
export class Poller<Data> {
  /** Aborted while nobody wants to know. */
  #watching = AbortSignal.abort();
  #reading = false;
  #replaced = 0;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #waiting: ((succeeded: boolean) => void)[] = [];

  constructor(
    private readonly read: (signal: AbortSignal) => Promise<Data>,
    private readonly onAnswer: OnAnswer<Data>,
    /** How long to pause after an answer, or a failure. If absent, there is one read for each start. */
    private readonly pauseMs?: (hasFailed: boolean) => number,
  ) {}

  /** Reads until the function that it gives is called. Answers that come later are dropped. */
  start(): () => void {
    const watching = new AbortController();
    this.#watching = watching.signal;
    void this.#run();
    return () => {
      watching.abort();
      clearTimeout(this.#timer);
    };
  }

  /**
   * Something has changed: reads anew, after a read under way. Gives false when that fails. While nobody watches there is
   * nothing to do, since every start reads.
   */
  refresh(): Promise<boolean> {
    return new Promise((resolve) => {
      this.#waiting.push(resolve);
      void this.#run();
    });
  }

  /** What an action has answered stands for a read, also for one under way, which began earlier. */
  replace(value: Data): void {
    this.#replaced++;
    this.onAnswer({ status: 'fulfilled', value });
  }

  async #run(): Promise<void> {
    if (this.#reading) return;
    this.#reading = true;
    clearTimeout(this.#timer);
    let hasFailed = false;
    for (let again = true; again; ) {
      const signal = this.#watching;
      const replaced = this.#replaced;
      const waiting = this.#waiting.splice(0);
      const [answer] = signal.aborted ? [] : await Promise.allSettled([this.read(signal)]);
      const counts = answer && !signal.aborted;
      hasFailed = answer?.status === 'rejected';
      if (counts && replaced === this.#replaced) this.onAnswer(answer);
      for (const resolve of waiting) resolve(!counts || answer.status === 'fulfilled');
      again = this.#waiting.length > 0 || signal !== this.#watching;
    }
    this.#reading = false;
    if (!this.pauseMs || this.#watching.aborted) return;
    this.#timer = setTimeout(() => void this.#run(), this.pauseMs(hasFailed));
  }
}
