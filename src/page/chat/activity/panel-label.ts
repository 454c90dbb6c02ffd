import { phrase } from '../../shared/language/translate.js';
import { handoffStatus } from '../handoff/handoff-status.js';
import type { ChatState } from '../store/chat-state.js';
import type { HandoffRecord } from '../store/handoff-record.js';

/** The delegated tasks that matter now: those of the latest execution, and all that are not over. */
export function currentHandoffs({ handoffs, messages }: ChatState, agentId: string): readonly HandoffRecord[] {
  const latest = messages.findLast(({ executionId }) => executionId)?.executionId;
  return handoffs.filter(
    ({ id, source, status, result }) =>
      source.id === agentId &&
      (id === latest ||
        status === 'preparing' ||
        status === 'starting' ||
        result?.status === 'running' ||
        result?.status === 'stopping'),
  );
}

export const isDelegatedBusy = (handoffs: readonly HandoffRecord[]): boolean =>
  handoffs.some((handoff) => ['running', 'stopping'].includes(handoffStatus(handoff)));

export const isDelegatedFailed = (handoffs: readonly HandoffRecord[]): boolean =>
  handoffs.some((handoff) => handoffStatus(handoff) === 'failed');

/** What a chat and the tasks that it has passed on are doing. Nothing, when there is nothing to tell. */
export function panelLabel(
  { status, error, finishedAt }: ChatState,
  handoffs: readonly HandoffRecord[],
): string | undefined {
  if (error || status === 'failed') return phrase('Failed');
  if (status === 'stopping') return phrase('Stopping…');
  if (status === 'running') return phrase('Agent is running');
  if (isDelegatedBusy(handoffs)) return phrase('Delegated task running');
  if (isDelegatedFailed(handoffs)) return phrase('Handoff needs attention');
  if (status === 'stopped' || handoffs.some((handoff) => handoffStatus(handoff) === 'cancelled')) {
    return phrase('Stopped');
  }
  if (status === 'resetting') return phrase('Working…');
  return handoffs.length || finishedAt ? phrase('Completed') : undefined;
}
