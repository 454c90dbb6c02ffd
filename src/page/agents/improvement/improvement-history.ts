import { ask, type Bridge, HostRefusal } from '../../shared/bridge.js';
import { phrase } from '../../shared/language/translate.js';
import type { Data } from '../../shared/operations.js';
import { Poller } from '../../shared/poller.js';
import { readPages } from '../../shared/read-pages.js';
import { Store } from '../../shared/store.js';
import { type Acting, act } from '../../shared/use-act.js';

export type Improvement = Data<'agents.improvements.list'>['improvements'][number];

/** What a change does, in full. */
export interface ImprovementDetails {
  readonly fields: readonly { readonly field: string; readonly before?: unknown; readonly after?: unknown }[];
  readonly resources: readonly {
    readonly path: string;
    readonly before: string | null;
    readonly after: string | null;
  }[];
  readonly trialPrompt: string | null;
}

interface HistoryState extends Acting {
  /** The newest first; undefined until they have been read. */
  entries: readonly Improvement[] | undefined;
  /** Older entries are still on their way. */
  isPart: boolean;
  /** Why the entries could not be read last time. */
  unread: string;
  details: ReadonlyMap<string, ImprovementDetails>;
  expanded: ReadonlySet<string>;
}

export interface Version {
  readonly id: string;
  readonly revision: number;
}

const MAX_AT_ONCE = 64;
/** More than a window shows. */
const FIRST_ENTRIES = 20;

/** What became of the changes of one agent. Notices are kept in English. */
export class ImprovementHistory extends Store<HistoryState> {
  readonly #list: Poller<Improvement[]>;

  constructor(
    private readonly api: Bridge,
    private readonly agentId: string,
  ) {
    super({
      entries: undefined,
      isPart: false,
      unread: '',
      details: new Map(),
      expanded: new Set(),
      busy: undefined,
      error: '',
    });
    this.#list = new Poller(
      (signal) => this.#read(signal),
      (answer) => this.#onList(answer),
    );
  }

  /** Reads the entries until the function that it gives is called. */
  start(): () => void {
    return this.#list.start();
  }

  refresh = (): Promise<boolean> => this.#list.refresh();

  /** A page holds a single entry, so ever more of them are asked for at once. */
  async #read(signal: AbortSignal): Promise<Improvement[]> {
    const entries = new Map<string, Improvement>(); // one that comes meanwhile moves the others on
    for (let offset = 0, count = 1; ; offset += count, count = Math.min(count * 4, MAX_AT_ONCE)) {
      const offsets = Array.from({ length: count }, (_, index) => offset + index);
      const answers = await Promise.allSettled(
        offsets.map((at) => ask(this.api, 'agents.improvements.list', { agentId: this.agentId, offset: at })),
      );
      signal.throwIfAborted();
      const pages = answers.flatMap((answer) => (answer.status === 'fulfilled' ? [answer.value] : []));
      for (const { improvements } of pages) for (const entry of improvements) entries.set(entry.id, entry);
      const read = [...entries.values()];
      const failure = answers.find((answer) => answer.status === 'rejected');
      if (failure) {
        if (failure.reason instanceof HostRefusal && read.length > 0) this.set({ entries: read, isPart: false }); // one is damaged
        throw failure.reason;
      }
      if (pages.some(({ complete }) => complete)) return read;
      if (!this.state.entries && read.length >= FIRST_ENTRIES) this.set({ entries: read, isPart: true });
    }
  }

  #onList(answer: PromiseSettledResult<Improvement[]>): void {
    if (answer.status === 'fulfilled') this.set({ entries: answer.value, isPart: false, unread: '' });
    else this.set({ unread: (answer.reason as Error).message });
  }

  /** Shows what an entry changes, or hides it again. It is read once. */
  async toggle(improvementId: string): Promise<void> {
    const { details, expanded } = this.state;
    if (!expanded.has(improvementId) && !details.has(improvementId)) return this.#inspect(improvementId);
    const next = new Set(expanded);
    if (!next.delete(improvementId)) next.add(improvementId);
    this.set({ expanded: next });
  }

  #inspect(improvementId: string): Promise<void> {
    const { notice } = this.state; // what the last change came to stays in view
    return act(this, 'reading', async () => {
      this.set({ notice });
      const text = await readPages(this.api, 'agents.improvements.inspect', { agentId: this.agentId, improvementId });
      const { details, expanded } = this.state;
      this.set({
        details: new Map([...details, [improvementId, JSON.parse(text)]]),
        expanded: new Set([...expanded, improvementId]),
      });
      return notice;
    });
  }

  /** Rejects with the reason, which is kept as well, as does `restore`. */
  change(kind: 'apply' | 'rollback', { id }: Improvement, { revision }: Version): Promise<void> {
    return this.#version(async () => {
      const request = { agentId: this.agentId, improvementId: id, expectedRevision: revision };
      await ask(this.api, `agents.improvements.${kind}`, request);
      return kind === 'apply'
        ? phrase('Changes applied. Try the updated Agent next.')
        : phrase('Previous version restored. Your conversation history is preserved.');
    });
  }

  restore(commit: string, reason: string, { revision }: Version): Promise<void> {
    return this.#version(async () => {
      const request = { agentId: this.agentId, expectedRevision: revision, commit, reason };
      await ask(this.api, 'agents.improvements.restore', request);
      return phrase('Selected version restored. Your conversation history is preserved.');
    });
  }

  async #version(work: () => Promise<string>): Promise<void> {
    let isDone = false;
    await act(this, 'changing', async () => {
      const notice = await work();
      isDone = true;
      return notice;
    });
    if (!isDone) throw new Error(this.state.error);
    void this.refresh();
  }

  /** Runs something else that the user has to wait for here. */
  try(work: () => Promise<void>): Promise<void> {
    return act(this, 'trying', work);
  }
}
