/** Repeats one task on request. However many requests come while it runs, a single further run answers them all. */
export class CoalescedTask<Result = void> {
  #busy: Promise<void> | undefined;
  #next: Promise<Result> | undefined;
  #hurry = new AbortController();

  constructor(
    private readonly task: () => Promise<Result>,
    /** Waited for after each run, before the next one begins. Without a pause when `hurry` was called meanwhile. */
    private readonly pause?: (hurry: AbortSignal) => Promise<void>,
  ) {}

  /** Settles with the first run that begins after this request. */
  request(): Promise<Result> {
    if (this.#next !== undefined) return this.#next;
    if (this.#busy === undefined) return this.#run();
    this.#next = this.#busy.then(() => {
      this.#next = undefined;
      return this.#run();
    });
    return this.#next;
  }

  /** Ends the pause that holds up the next run, or is about to. */
  hurry(): void {
    this.#hurry.abort();
  }

  #run(): Promise<Result> {
    this.#hurry = new AbortController();
    const { signal } = this.#hurry;
    const run = this.task();
    const busy = run
      .then(
        () => {},
        () => {}, // told to those who asked for that run
      )
      .then(() => this.pause?.(signal))
      .finally(() => {
        if (this.#busy === busy) this.#busy = undefined;
      });
    this.#busy = busy;
    return run;
  }
}
