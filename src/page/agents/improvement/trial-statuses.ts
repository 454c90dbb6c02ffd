import { ask, type Bridge } from '../../shared/bridge.js';
import { Store } from '../../shared/store.js';

type Statuses = ReadonlyMap<string, string>;

const PAUSE_MS = 2_000;
const isOver = (status: string | undefined) =>
  ['succeeded', 'failed', 'cancelled', 'unavailable'].includes(status ?? '');

/** How the trial runs of an agent go. */
export class TrialStatuses extends Store<{ statuses: Statuses }> {
  constructor(private readonly api: Bridge) {
    super({ statuses: new Map() });
  }

  /** Asks for one after the other until all have ended, or the function that it gives is called. */
  watch(executionIds: readonly string[]): () => void {
    this.set({ statuses: new Map() });
    const ended = new AbortController();
    let timer: ReturnType<typeof setTimeout> | undefined;
    const pass = async () => {
      const statuses = new Map(this.state.statuses);
      for (const id of executionIds) {
        if (isOver(statuses.get(id))) continue;
        const read = ask(this.api, 'execution.status', { executionId: id });
        statuses.set(id, await read.then(({ status }) => status).catch(() => 'unavailable'));
        if (ended.signal.aborted) return;
      }
      this.set({ statuses });
      if (executionIds.some((id) => !isOver(statuses.get(id)))) timer = setTimeout(pass, PAUSE_MS);
    };
    void pass();
    return () => {
      ended.abort();
      clearTimeout(timer);
    };
  }
}
