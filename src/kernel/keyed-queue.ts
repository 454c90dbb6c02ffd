import { SerialQueue } from './serial-queue.js';

/** One `SerialQueue` for each key: tasks of the same key wait for each other, others don't. Idle keys take no memory. */
export class KeyedQueue<Key = string> {
  readonly #lanes = new Map<Key, { queue: SerialQueue; tasks: number }>();

  async run<Result>(key: Key, task: () => Result | Promise<Result>): Promise<Result> {
    const lane = this.#lanes.get(key) ?? { queue: new SerialQueue(), tasks: 0 };
    this.#lanes.set(key, lane);
    lane.tasks++;
    try {
      return await lane.queue.run(task);
    } finally {
      if (--lane.tasks === 0) this.#lanes.delete(key);
    }
  }

  /** Resolves when every task queued so far has ended. */
  async settled(): Promise<void> {
    await Promise.all([...this.#lanes.values()].map((lane) => lane.queue.settled()));
  }
}
