import type { ExecutionOutcomeSchema } from '../../../contracts/executions/execution-outcome.js';
import { failureText } from '../../../contracts/executions/failure-text.js';
import { type Bridge, reasonAlone, ask as request } from '../../shared/bridge.js';
import { ask, create } from '../../shared/chat-target.js';
import type { ChatEvent } from './chat-event.js';
import { ChatFailure } from './chat-failure.js';
import { EventQueue } from './event-queue.js';

/** So long may an execution be silent before the host is asked whether its last event got lost. */
const RECONCILE_MS = 15_000;
const MAX_TEXT_PAGES = 100;

/** Follows an execution of an agent to its end. `begin` brings it about, or finds one that is `underWay`. */
export async function* followExecution(
  api: Bridge,
  agentId: string,
  begin: () => Promise<ExecutionOutcomeSchema>,
  { signal, underWay }: { signal: AbortSignal; underWay: boolean },
): AsyncGenerator<ChatEvent> {
  const events = new EventQueue(api); // before the beginning: its first events may overtake the answer
  let cancel = () => {};
  try {
    let outcome = await begin();
    const executionId = outcome.id;
    const status = () => outcomeOf(api, executionId);
    events.only(executionId);
    cancel = () => void api.invoke('execution.cancel', { executionId }).catch(() => {}); // the last event tells
    if (signal.aborted) cancel();
    else signal.addEventListener('abort', cancel);
    yield { type: 'accepted', outcome };
    if (underWay) {
      const written = { type: 'written' as const, executionId, text: '' };
      written.text = (await retainedText(api, executionId, () => events.replaceWords(written))) ?? '';
    }

    while (outcome.status === 'running') {
      const event = await events.next(RECONCILE_MS);
      if (!event) outcome = await status();
      else if (event.type === 'failed') outcome = { ...outcome, status: 'failed', failure: reasonAlone(event) };
      else if (event.type === 'cancelled') outcome = { ...outcome, status: 'cancelled' };
      else if (event.type === 'completed') {
        // Only the primary assistant passes requests on, and only its status tells to whom.
        outcome = { ...(agentId === ask.id ? await status() : outcome), status: 'succeeded' };
      } else yield event;
    }

    if (outcome.status === 'failed') {
      // What an unfinished creation has done all the same stands at the end of its answer.
      const text = agentId === create.id && (await retainedText(api, executionId));
      if (text) yield { type: 'replace-text', text };
      throw new ChatFailure(outcome.failure?.message || unexplained);
    }
    if (outcome.status === 'succeeded' && outcome.handoff) yield { type: 'handoff', handoff: outcome.handoff };
    yield { type: outcome.status === 'succeeded' ? 'completed' : 'cancelled' };
  } finally {
    signal.removeEventListener('abort', cancel);
    events.close();
  }
}

/** How an execution stands, and why it has failed in the words in which its last event says so. */
export async function outcomeOf(api: Bridge, executionId: string): Promise<ExecutionOutcomeSchema> {
  const outcome = await request(api, 'execution.status', { executionId });
  const { status, failure } = outcome;
  return status === 'failed' && failure
    ? { ...outcome, failure: reasonAlone({ ...failure, message: failureText(outcome) }) }
    : outcome;
}

/** The answer as the host has it when it calls `onFound`. Undefined when it cannot be had whole. */
export async function retainedText(api: Bridge, executionId: string, onFound = () => {}): Promise<string | undefined> {
  let text = '';
  let cursor: string | undefined;
  for (let page = 0; page < MAX_TEXT_PAGES; page++) {
    const answer = await api.invoke('execution.output', { executionId, cursor }).catch(() => undefined);
    if (!answer?.ok) return undefined; // what becomes of the execution itself is what the user has to hear of
    if (page === 0) onFound();
    text += answer.data.text;
    if (answer.data.complete) return text;
    if (answer.data.nextCursor === null) return undefined;
    cursor = answer.data.nextCursor;
  }
  return undefined;
}

const unexplained = 'The execution stopped before completion. Inspect the saved work before retrying.';
