/*
 * Reduces a chat to its last request and what followed, for a view that has room for one turn. The
 * pieces are gathered first, and the status is then worked out from them together with the chat.
 * The agent's own status in the directory counts as well, since a run may have begun outside this
 * chat.
 */
import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import { phrase } from '../../shared/language/translate.js';
import type { ChatMessage } from '../store/chat-message.js';
import type { ChatState } from '../store/chat-state.js';
import type { HandoffRecord } from '../store/handoff-record.js';
import { type GroupedMessage, groupConversation } from '../thread/group-conversation.js';

/** What was asked last of an agent, and what came of it. */
export interface LatestTurn {
  request: ChatMessage | undefined;
  replies: readonly GroupedMessage[];
  /** The agent has passed the request on. */
  handoff: HandoffRecord | undefined;
  isRunning: boolean;
  /** Nothing can be sent now. */
  isBusy: boolean;
  error: string;
  /** In English. */
  status: string;
}

export function latestTurn(
  chat: ChatState,
  agent: Pick<AgentDirectoryRow, 'id' | 'status'>,
  directoryError: string,
): LatestTurn {
  const { messages, handoffs, status, historyStatus } = chat;
  // Without a request this is -1: the request is then undefined, and the slice below begins at 0
  // and takes all messages.
  const index = messages.findLastIndex(({ role }) => role === 'user');
  const replies = groupConversation(messages.slice(index + 1));
  // Only a handoff whose id is the execution of one of these replies counts, so one from an
  // earlier turn does not colour this one.
  const handoff = handoffs.find(
    ({ id, source }) => source.id === agent.id && replies.some(({ executionId }) => executionId === id),
  );
  const isRunning = status === 'running' || agent.status === 'Running';
  const turn = {
    request: messages[index],
    replies,
    handoff,
    isRunning,
    isBusy: isRunning || status === 'stopping' || status === 'resetting' || historyStatus === 'loading',
    error: chat.error || chat.historyError || handoff?.error || handoff?.result?.error || directoryError,
  };
  return { ...turn, status: statusOf(chat, turn) ?? agent.status };
}

function statusOf(
  { status, historyStatus, finishedAt }: ChatState,
  { error, isRunning, replies, handoff }: Omit<LatestTurn, 'status'>,
): string | undefined {
  const delegated = handoff?.result?.status;
  const last = replies.at(-1)?.executionStatus;
  // The order decides, and the first match wins. A reply that succeeded and handed on to a
  // specialist without a result gives "Delegated task running", because that is asked before
  // "Completed".
  if (error || status === 'failed' || delegated === 'failed') return phrase('Failed');
  if (status === 'stopping' || delegated === 'stopping') return phrase('Stopping…');
  if (isRunning || status === 'resetting' || historyStatus === 'loading') return phrase('Working…');
  if (handoff && (!delegated || delegated === 'running')) return phrase('Delegated task running');
  if (status === 'stopped' || delegated === 'cancelled' || last === 'cancelled') return phrase('Stopped');
  if (last === 'failed') return phrase('Failed');
  if (finishedAt || last === 'succeeded') return phrase('Completed');
  // Nothing has happened yet, so the caller falls back on the agent's status in the directory.
  return undefined;
}
