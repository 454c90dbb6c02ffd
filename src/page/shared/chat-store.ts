import type { HandoffSchema } from '../../contracts/executions/execution-outcome.js';
import type { ChatTarget } from './chat-target.js';

/** What the root needs of the conversations of one workspace. */
export interface ChatStore {
  /** Rises whenever a conversation changes: what was read before that is out of date. */
  readonly contextEpoch: number;
  /** Lets a specialist go on with what the primary assistant handed over. */
  onHandoff: ((executionId: string, handoff: HandoffSchema) => Promise<void>) | undefined;
  get(agentId: string): {
    readonly status: 'idle' | 'running' | 'stopping' | 'stopped' | 'failed' | 'resetting';
    readonly draft: string;
  };
  setDraft(agentId: string, text: string): void;
  /** Has drafts outlast the window, once it is known whose they are. */
  keepDrafts(workspace: string | null): void;
  prefillSuggestion(agentId: string, text: string): void;
  setConnectionIds(agentId: string, ids: readonly string[]): void;
  /** Resolves when the turn is over. */
  send(
    target: ChatTarget,
    text: string,
    intent?: 'conversation' | 'activation',
    handoffFrom?: string,
    options?: { includeDraftImages?: boolean; preserveDraft?: boolean },
  ): Promise<void>;
  /** False when the agent is at work or the host refuses. */
  newSession(target: ChatTarget, preserveDraft?: boolean): Promise<boolean>;
  reconcileSession(agentId: string, sessionId: string | null, observedEpoch: number): void;
  externalSession(agentId: string, sessionId: string): void;
}

export const isBusy = (chats: ChatStore, agentId: string): boolean =>
  ['running', 'stopping', 'resetting'].includes(chats.get(agentId).status);
