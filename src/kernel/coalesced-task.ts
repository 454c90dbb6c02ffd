/** Repeats one task on request. However many requests come while it runs, a single further run answers them all. */
export class CoalescedTask<Result = void> {
  #running: Promise<Result> | undefined;
  #next: Promise<Result> | undefined;

  constructor(private readonly task: () => Promise<Result>) {}

  /** Settles with the first run that begins after this request. */
  request(): Promise<Result> {
    if (this.#next !== undefined) return this.#next;
    if (this.#running === undefined) return this.#run();
    this.#next = this.#running
      .catch(() => {}) // told to those who asked for that run
      .then(() => {
        this.#next = undefined;
        return this.#run();
      });
    return this.#next;
  }

  #run(): Promise<Result> {
    const run = this.task().finally(() => {
      if (this.#running === run) this.#running = undefined;
    });
    this.#running = run;
    return run;
  }
}
