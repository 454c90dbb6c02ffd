import { Store } from '../../shared/store.js';
import { type ChatState, initialState } from './chat-state.js';
import type { Draft, Sent } from './drafts.js';

/** What an agent is busy with: a turn, or the start of a new session. */
export interface Work {
  readonly stop: AbortController;
  /** Whose request it works on, when another agent has passed it on. */
  handoffId?: string;
}

interface Unsent {
  readonly agentId: string;
  readonly draft: Draft;
  readonly sent: Sent | undefined;
}

/** The chats of a workspace, by the ids of their agents. */
export class Chats {
  readonly #stores = new Map<string, Store<ChatState>>();
  /** At most one for each agent. */
  readonly #work = new Map<string, Work>();
  /** What users have said, until the host has it. */
  readonly #unsent = new Set<Unsent>();
  /** By agent: what the last window was sending when it closed. */
  readonly doubtful = new Map<string, Sent>();
  /** Called whenever a draft has changed. */
  onDraft: (() => void) | undefined;

  store(agentId: string): Store<ChatState> {
    const store = this.#stores.get(agentId) ?? new Store(initialState);
    this.#stores.set(agentId, store);
    return store;
  }

  get(agentId: string): ChatState {
    return this.store(agentId).state;
  }

  set(agentId: string, patch: Partial<ChatState>): void {
    const store = this.store(agentId);
    const { draft, draftImages, draftFiles } = store.state;
    store.set(patch);
    const { state } = store;
    const isSame = state.draft === draft && state.draftImages === draftImages && state.draftFiles === draftFiles;
    if (!isSame) this.onDraft?.();
  }

  ids(): string[] {
    return [...this.#stores.keys()];
  }

  workOf(agentId: string): Work | undefined {
    return this.#work.get(agentId);
  }

  /** Until the host has it, what was said is kept like a draft. Ends with the function that it gives. */
  hold(agentId: string, draft: Draft, sent?: Sent): () => void {
    const said = { agentId, draft, sent };
    this.#unsent.add(said);
    this.onDraft?.();
    return () => {
      if (this.#unsent.delete(said)) this.onDraft?.();
    };
  }

  unsentOf(agentId: string): Unsent[] {
    return [...this.#unsent].filter((said) => said.agentId === agentId);
  }

  /** The agent that works on a handoff at this moment. */
  workerOn(handoffId: string): string | undefined {
    return [...this.#work].find(([, work]) => work.handoffId === handoffId)?.[0];
  }

  begin(agentId: string, handoffId?: string): Work {
    const work = { stop: new AbortController(), handoffId };
    this.#work.set(agentId, work);
    return work;
  }

  end(agentId: string): void {
    this.#work.delete(agentId);
  }
}
