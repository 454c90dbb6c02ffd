import { Store } from '../../shared/store.js';
import { type ChatState, initialState } from './chat-state.js';
import type { Draft } from './drafts.js';

/** What an agent is busy with: a turn, or the start of a new session. */
export interface Work {
  readonly stop: AbortController;
  /** Whose request it works on, when another agent has passed it on. */
  handoffId?: string;
  /** What the user has said, until the host has it. */
  unsent?: Draft;
}

/** The chats of a workspace, by the ids of their agents. */
export class Chats {
  readonly #stores = new Map<string, Store<ChatState>>();
  /** At most one for each agent. */
  readonly #work = new Map<string, Work>();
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

  /** Until the host has it, what was said is kept like a draft. */
  hold(work: Work, unsent: Draft): void {
    work.unsent = unsent;
    this.onDraft?.();
  }

  /** The host has what was said, and no window has to keep it any longer. */
  handIn(work: Work): void {
    delete work.unsent;
    this.onDraft?.();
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
