import { ask, type Bridge } from '../../shared/bridge.js';
import { pagesOf } from '../../shared/read-pages.js';
import { Store } from '../../shared/store.js';
import type { AnalysisState, Evidence, Snapshot, Tell, TimelineFilter } from './evidence.js';
import { followPrice } from './follow-price.js';
import { followRecord } from './follow-record.js';
import { readExecutionEvidence } from './read-evidence.js';

export const TIMELINE_STEP = 50;

const nothing: Evidence = {
  record: undefined,
  snapshot: undefined,
  snapshotError: undefined,
  price: undefined,
  priceError: undefined,
  priceChecks: [],
};

/** The record is that of the execution shown, and says how it has ended. */
export const hasEnded = ({ record, executionId }: Readonly<AnalysisState>): boolean =>
  record?.outcome.id === executionId && record.outcome.status !== 'running';

/** The executions of an agent, and all that is retained of one of them. Looking at it changes nothing. */
export class Analysis extends Store<AnalysisState> {
  #listing = new AbortController();
  #reading = new AbortController();

  constructor(
    private readonly api: Bridge,
    readonly agentId: string,
    executionId = '',
  ) {
    super({
      ...nothing,
      executions: undefined,
      incomplete: 0,
      executionId,
      loading: false,
      progress: { loaded: 0, total: 0 },
      error: undefined,
      logPath: '',
      timeline: { query: '', kind: 'all', shown: TIMELINE_STEP },
    });
  }

  /** Goes on until the function that it gives is called. */
  start(): () => void {
    this.refresh();
    return () => {
      this.#listing.abort();
      this.#reading.abort();
    };
  }

  refresh(): void {
    const { executionId } = this.state;
    this.set({ error: undefined });
    void this.#list();
    if (executionId) this.#read(executionId);
  }

  select(executionId: string): void {
    this.filter({});
    if (executionId === this.state.executionId) return;
    this.set(nothing);
    this.#read(executionId);
  }

  /** Whatever is looked for, the first steps come first. */
  filter(change: Partial<TimelineFilter>): void {
    this.set({ timeline: { ...this.state.timeline, shown: TIMELINE_STEP, ...change } });
  }

  async verifyPrice(): Promise<void> {
    const { executionId } = this.state;
    const { signal } = this.#reading;
    try {
      const price = await ask(this.api, 'execution.pricing', { executionId, refresh: true });
      if (signal.aborted) return;
      this.set({ price });
      this.refresh();
    } catch (failure) {
      if (!signal.aborted) this.set({ priceError: (failure as Error).message });
    }
  }

  async #list(): Promise<void> {
    this.#listing.abort();
    this.#listing = new AbortController();
    const { signal } = this.#listing;
    const executions: AnalysisState['executions'] = [];
    let incomplete = 0;
    try {
      for await (const page of pagesOf(this.api, 'execution.list', { agentId: this.agentId }, { signal })) {
        executions.push(...page.executions);
        incomplete = page.incomplete;
        if (!this.state.executionId && page.executions[0]) this.select(page.executions[0].id);
      }
      this.set({ executions, incomplete });
    } catch (failure) {
      if (!signal.aborted) this.set({ error: (failure as Error).message });
    }
  }

  /** What is known of the same execution stays until there is something newer. */
  #read(executionId: string): void {
    this.#reading.abort();
    this.#reading = new AbortController();
    const { signal } = this.#reading;
    const tell: Tell = (news) => signal.aborted || this.set(news);
    tell({ executionId, loading: true, progress: { loaded: 0, total: 0 }, error: undefined, logPath: '' });
    readExecutionEvidence(this.api, executionId, 'snapshot', signal).then(
      (snapshot) => tell({ snapshot: snapshot as Snapshot, snapshotError: undefined }),
      ({ message }: Error) => tell({ snapshot: undefined, snapshotError: message }),
    );
    void this.#follow(executionId, signal, tell);
  }

  async #follow(executionId: string, signal: AbortSignal, tell: Tell): Promise<void> {
    const readPriceChecks = () =>
      readExecutionEvidence(this.api, executionId, 'pricing', signal).then(
        (checks) => tell({ priceChecks: checks as unknown[] }),
        () => tell({ priceChecks: [] }),
      );
    const earlierChecks = readPriceChecks();
    if (!(await followRecord(this.api, { agentId: this.agentId, executionId }, signal, tell))) return;
    await followPrice(this.api, executionId, signal, tell);
    await earlierChecks;
    await readPriceChecks(); // one more
  }
}
