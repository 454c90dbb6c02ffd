import type { HandoffSchema } from '../../contracts/executions/execution-outcome.js';
import type { ChatTarget } from './chat-target.js';
import type { Facts } from './store.js';

/** What other screens see of the chat with one agent. */
export interface ChatView {
  /** "running", "stopping" and "resetting" mean that the agent is busy. */
  readonly status: 'idle' | 'running' | 'stopping' | 'stopped' | 'failed' | 'resetting';
  readonly draft: string;
  readonly messages: readonly ChatViewMessage[];
  /** What the agent does at the moment. */
  readonly progress: string;
  /** Why the last turn has failed. */
  readonly error: string | null;
  /** "unknown" asks the views to load the saved conversation. */
  readonly historyStatus: 'unknown' | 'loading' | 'loaded' | 'failed';
  readonly historyError: string | null;
}

export interface ChatViewMessage {
  readonly id: string;
  readonly role: 'user' | 'assistant';
  readonly text: string;
  /** The message only tells that a tool was called. */
  readonly activity?: boolean;
}

export interface SendOptions {
  /** False leaves the attached images and files in the draft. */
  readonly includeDraftImages?: boolean;
  /** The text is not the composer's, whose draft and chosen prompt example stay as they are. */
  readonly preserveDraft?: boolean;
  /** Instead of the accounts that were chosen for the chat. */
  readonly connectionIds?: readonly string[];
  /** Called once the message is under way, and never when it is refused. */
  readonly onStarted?: () => void;
}

/** What the root and the other screens need of the conversations of one workspace. */
export interface ChatStore {
  /** Rises whenever a conversation changes: what was read before that is out of date. */
  readonly contextEpoch: number;
  /** Lets a specialist go on with what the primary assistant handed over. */
  onHandoff: ((executionId: string, handoff: HandoffSchema) => Promise<void>) | undefined;
  /** Whether a model can be asked, and what the user is told when not. */
  readonly transport: { readiness(target?: ChatTarget): { ready: boolean; reason?: string } };
  chat(agentId: string): Facts<ChatView>;
  get(agentId: string): ChatView;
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
    options?: SendOptions,
  ): Promise<void>;
  stop(agentId: string): void;
  /** Loads the saved conversation, if it has to be or with `refresh`. True when the chat shows it. */
  restoreConversation(target: ChatTarget, refresh?: boolean): Promise<boolean>;
  /** False when the agent is at work or the host refuses. */
  newSession(target: ChatTarget, preserveDraft?: boolean): Promise<boolean>;
  reconcileSession(agentId: string, sessionId: string | null, observedEpoch: number): void;
  externalSession(agentId: string, sessionId: string): void;
}

export const isBusy = ({ status }: Pick<ChatView, 'status'>): boolean =>
  ['running', 'stopping', 'resetting'].includes(status);
