import { type Draft, type KeptDraft, withBefore } from './drafts.js';

/** What was being written in conversations that the user has left. */
export class LeftDrafts {
  readonly #drafts = new Map<string, KeptDraft>();

  leave(agentId: string, sessionId: string, draft: Draft): void {
    this.#drafts.set(`${agentId}:${sessionId}`, { agentId, sessionId, draft });
  }

  /** Puts this before what was left there. False when the user has not gone on to another conversation. */
  add(agentId: string, sessionId: string, earlier: Draft): boolean {
    const left = this.take(agentId, sessionId);
    if (left) this.leave(agentId, sessionId, withBefore(left, earlier));
    return left !== undefined;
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
