import type { ChatMessage } from './chat-message.js';
import type { ChatState } from './chat-state.js';

/** What a running turn knows beside what its chat shows. */
export interface Turn {
  /** What the user asked for. */
  readonly request: ChatMessage;
  /** The host has named the request, so every other message of the user was added later. */
  readonly isNamed?: boolean;
  /** What the agent writes at the moment. Shown once the host has accepted the turn. */
  readonly reply: ChatMessage;
  /** The page has joined while the reply was written, and does not know its id yet. */
  readonly isJoined?: boolean;
  /** The agent begins each activation with an empty conversation. */
  readonly startsAfresh?: boolean;
  /** Once the host has accepted the turn. */
  readonly executionId?: string;
}

export type Ending = 'succeeded' | 'cancelled' | 'failed';

export interface Live {
  readonly chat: ChatState;
  readonly turn: Turn;
}

export const emptyReply = (): ChatMessage => ({ id: crypto.randomUUID(), role: 'assistant', text: '' });
