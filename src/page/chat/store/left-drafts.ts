import type { Draft, KeptDraft } from './drafts.js';

/** What was being written in conversations that the user has left. */
export class LeftDrafts {
  readonly #drafts = new Map<string, KeptDraft>();

  leave(agentId: string, sessionId: string, draft: Draft): void {
    this.#drafts.set(`${agentId}:${sessionId}`, { agentId, sessionId, draft });
  }

  /** For the conversation to which the user comes back. */
  take(agentId: string, sessionId: string): Draft | undefined {
    const key = `${agentId}:${sessionId}`;
    const left = this.#drafts.get(key);
    this.#drafts.delete(key);
    return left?.draft;
  }

  all(): KeptDraft[] {
    return [...this.#drafts.values()];
  }
}
