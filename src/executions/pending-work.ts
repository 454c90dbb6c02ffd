/** Work that an execution has begun. Its end waits for all of it. */
export class PendingWork {
  readonly #open = new Set<Promise<unknown>>();

  /** Gives the work back; once that has settled, it is no longer pending. */
  add<Result>(work: Promise<Result>): Promise<Result> {
    const tracked = work.finally(() => this.#open.delete(tracked));
    tracked.catch(() => {}); // whoever began it hears of the failure; here it only has to end
    this.#open.add(tracked);
    return tracked;
  }

  async settled(): Promise<void> {
    while (this.#open.size > 0) await Promise.allSettled(this.#open);
  }
}
