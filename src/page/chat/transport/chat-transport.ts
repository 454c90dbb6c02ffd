import type { GuidanceChangeSchema, GuidanceSnapshotSchema } from '../../../contracts/agents/guidance.js';
import type { SessionListPageSchema } from '../../../contracts/agents/sessions.js';
import type { ExecutionMessageSchema, MessageReceiptSchema } from '../../../contracts/executions/execution-message.js';
import type { ExecutionOutcomeSchema } from '../../../contracts/executions/execution-outcome.js';
import type { ChatTarget } from '../../shared/chat-target.js';
import type { ChatMessage } from '../store/chat-message.js';
import type { ChatEvent } from './chat-event.js';

export interface TurnRequest {
  readonly target: ChatTarget;
  /** What the user wrote, with what is attached to it. */
  readonly message: ChatMessage;
  /** An activation runs the agent's saved task, whatever the message says. */
  readonly intent: 'conversation' | 'activation';
  /** The execution whose request a specialist takes over; the host has kept it. */
  readonly handoffFrom?: string;
  readonly connectionIds?: readonly string[];
  /** Asks the host to stop the turn. It ends when the host says so. */
  readonly signal: AbortSignal;
}

/** A conversation as it is saved. */
export interface ConversationHistory {
  readonly sessionId: string | null;
  readonly messages: readonly ChatMessage[];
  /** The accounts of its last turn. */
  readonly connectionIds?: readonly string[];
  /** Data of accounts can be in it. */
  readonly hasSeenAccounts: boolean;
  /** Some content is missing or was cut. */
  readonly incomplete: boolean;
  /** The conversation is so long that its beginning has not been read yet. */
  readonly hasEarlier: boolean;
}

/** The way to the host. Everything that waits for an answer rejects with a text for the user, or when nobody answers. */
export interface ChatTransport {
  /** Whether a model can be asked, and what the user is told when not. Without a target, about the default model. */
  readiness(target?: ChatTarget): { ready: boolean; reason?: string };
  /** Runs one turn. */
  send(turn: TurnRequest): AsyncIterable<ChatEvent>;
  /** Goes on with an execution that runs already. */
  follow(target: ChatTarget, executionId: string, signal: AbortSignal): AsyncIterable<ChatEvent>;
  /** How an execution stands, and why it has failed in words for the user. Rejects when nobody knows it any more. */
  outcome(executionId: string): Promise<ExecutionOutcomeSchema>;
  /** All that an execution has answered; undefined when that cannot be had. */
  written(executionId: string): Promise<string | undefined>;
  /** Repeating a message is safe: the answer is then its present receipt. */
  submitMessage(message: ExecutionMessageSchema): Promise<MessageReceiptSchema>;

  /** `onEnd` gets what has been read so far, the latest messages first. */
  loadConversation(
    target: ChatTarget,
    signal?: AbortSignal,
    onEnd?: (end: ConversationHistory) => void,
  ): Promise<ConversationHistory>;
  /** The messages of a long conversation that stand before this one. Nothing when another one is shown by now. */
  loadEarlier(
    target: ChatTarget,
    messageId: string,
  ): Promise<Pick<ConversationHistory, 'messages' | 'hasEarlier'> | undefined>;
  /** A picture that the user added to a message of the shown conversation. */
  readPicture(target: ChatTarget, sha256: string, signal: AbortSignal): Promise<Blob>;
  selectConversation(target: ChatTarget, sessionId: string): Promise<void>;
  newSession(target: ChatTarget): Promise<void>;
  /** Takes over a conversation that was chosen elsewhere; true when another one was known before. */
  adoptSession(agentId: string, sessionId: string | null): boolean;
  /** Five at a time, the latest first, or those that contain the query. */
  listConversations(target: ChatTarget, query: string, offset: number, trash?: boolean): Promise<SessionListPageSchema>;
  restoreTrashedConversation(target: ChatTarget, sessionId: string): Promise<void>;

  /** The prompt examples of the agent. */
  readGuidance(target: ChatTarget): Promise<GuidanceSnapshotSchema>;
  changeGuidance(change: GuidanceChangeSchema): Promise<GuidanceSnapshotSchema>;
  /** A title for a new example. */
  generateGuidanceTitle(prompt: string): Promise<string>;
  /** The category in which it belongs, if that is clear. */
  suggestGuidance(target: ChatTarget, prompt: string): Promise<string | null>;
  /** Counts a use of an example, once for each usage id. */
  recordGuidanceUsage(target: ChatTarget, promptId: string, usageId: string): Promise<void>;
}
