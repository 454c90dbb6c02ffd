import type { ActivitySchema } from '../../../contracts/executions/activity.js';
import type { ChatFileSchema, ChatImageSchema } from '../../../contracts/executions/attachments.js';
import type { ExecutionMessageSchema, MessageReceiptSchema } from '../../../contracts/executions/execution-message.js';
import type { ChatMessage } from './chat-message.js';
import type { HandoffRecord } from './handoff-record.js';

export type Activity = Omit<ActivitySchema, 'status'> & { status: ActivitySchema['status'] | 'waiting' };

export interface ActivityEntry {
  readonly label: string;
  /** Milliseconds since the epoch, like every time here. */
  readonly at: number;
  readonly activity?: Activity;
}

/** What the user added while the agent was at work. */
export interface LiveMessage {
  readonly input: ExecutionMessageSchema;
  readonly receipt: MessageReceiptSchema;
}

/** All that the page knows of the chat with one agent. What did not change keeps its object. */
export interface ChatState {
  /** "running", "stopping" and "resetting" mean that the agent is busy. */
  readonly status: 'idle' | 'running' | 'stopping' | 'stopped' | 'failed' | 'resetting';
  /** Why it failed, ready to be shown. */
  readonly error: string | null;

  readonly messages: readonly ChatMessage[];
  /** Null when there is no saved conversation, absent until that is known. */
  readonly sessionId?: string | null;
  /** Rises when another conversation is shown, which must not inherit open panels or errors. */
  readonly contextVersion: number;
  /** "unknown" asks the views to load the saved conversation. */
  readonly historyStatus: 'unknown' | 'loading' | 'loaded' | 'failed';
  readonly historyError: string | null;
  /** What stands before the first message has not been read yet. */
  readonly hasEarlier: boolean;
  /** Some of the conversation is missing or was cut. */
  readonly historyIncomplete: boolean;
  /** Why another conversation is shown than before. */
  readonly historyResetNotice: string | null;

  readonly draft: string;
  /** Rises when the draft was not changed by the composer, which then has to show it. */
  readonly draftVersion: number;
  readonly draftImages: readonly ChatImageSchema[];
  readonly draftFiles: readonly ChatFileSchema[];
  /** The accounts of the next turn; absent until somebody chose. */
  readonly connectionIds?: readonly string[];
  /** Whether data of accounts can be in the conversation; absent until that is known, as during a turn. */
  readonly hasSeenAccounts?: boolean;

  readonly startedAt: number | null;
  /** Null while a turn runs. */
  readonly finishedAt?: number | null;
  /** The last sign of life. */
  readonly lastActivityAt: number | null;
  readonly progress: string;
  readonly progressActivity?: Activity;
  /** The latest steps, the newest last. */
  readonly activity: readonly ActivityEntry[];

  /** Of the reply that is being written. */
  readonly thinking: string;
  readonly thinkingBlockStart: number;
  readonly thinkingTruncated: boolean;

  readonly liveMessages?: readonly LiveMessage[];
  readonly messageSending?: boolean;
  readonly messageError?: string | null;

  readonly handoffs: readonly HandoffRecord[];
  /** Another agent that suits the request better. */
  readonly suggestion: { readonly agentId: string; readonly text: string } | null;
  /** Why the use of a prompt example was not counted. */
  readonly guidanceUsageError: string | null;
}

/** A chat that begins anew gets these values. What is not here outlives it. */
export const initialState: ChatState = {
  status: 'idle',
  error: null,
  messages: [],
  sessionId: undefined,
  contextVersion: 0,
  historyStatus: 'unknown',
  historyError: null,
  hasEarlier: false,
  historyIncomplete: false,
  historyResetNotice: null,
  draft: '',
  draftVersion: 0,
  draftImages: [],
  draftFiles: [],
  connectionIds: undefined,
  hasSeenAccounts: undefined,
  startedAt: null,
  lastActivityAt: null,
  progress: '',
  progressActivity: undefined,
  activity: [],
  thinking: '',
  thinkingBlockStart: 0,
  thinkingTruncated: false,
  handoffs: [],
  suggestion: null,
  guidanceUsageError: null,
};
