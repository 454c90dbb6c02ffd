interface ActiveRun {
  readonly stopping: AbortController;
  readonly ended: Promise<unknown>;
}

/** The runs on which agents are working: at most one for each schedule. */
export class ActiveRuns {
  readonly #runs = new Map<string, ActiveRun>();

  get size(): number {
    return this.#runs.size;
  }

  has(schedule: string): boolean {
    return this.#runs.has(schedule);
  }

  begin(schedule: string, work: (stopping: AbortSignal) => Promise<unknown>): void {
    const stopping = new AbortController();
    const ended = work(stopping.signal)
      .catch((error) => console.error('The end of a scheduled run was not saved:', error))
      .finally(() => this.#runs.delete(schedule));
    this.#runs.set(schedule, { stopping, ended });
  }

  /** Resolves when the run of the schedule, if there is one, has ended and its end is saved. */
  async stop(schedule: string): Promise<void> {
    const run = this.#runs.get(schedule);
    run?.stopping.abort();
    await run?.ended;
  }

  async stopAll(): Promise<void> {
    await Promise.all([...this.#runs.keys()].map((schedule) => this.stop(schedule)));
  }
}
