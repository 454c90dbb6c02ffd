import { readUsage } from '../providers/usage.js';
import { HeardAnswer } from '../session/heard-answer.js';
import type { AssistantMessage, Model, StreamEvent } from '../types.js';
import { untilStopped } from './until-stopped.js';

export type Answer = Extract<StreamEvent, { type: 'done' }>;

/** An answer that did not come to its end. */
export function unfinishedAnswer(
  { provider, id, api }: Model,
  stopReason: 'aborted' | 'error',
  errorMessage: string,
  content: AssistantMessage['content'] = [],
): AssistantMessage {
  const from = { provider, model: id, api };
  const usage = readUsage();
  return { role: 'assistant', content, ...from, stopReason, errorMessage, usage, timestamp: Date.now() };
}

/**
 * Holds every stream function to its contract, also one that somebody put in place: nothing is thrown, "done" comes
 * last, and the stream ends soon after `signal` fires.
 */
export async function* answerStream(
  model: Model,
  open: () => AsyncIterable<StreamEvent> | Promise<AsyncIterable<StreamEvent>>,
  signal: AbortSignal,
): AsyncGenerator<StreamEvent, void> {
  const heard = new HeardAnswer();
  try {
    signal.throwIfAborted();
    const events = (await open())[Symbol.asyncIterator]();
    for (;;) {
      const next = await untilStopped(events.next(), signal);
      if (next.done) throw new Error('The answer broke off.');
      yield next.value;
      if (next.value.type === 'done') return;
      heard.add(next.value);
    }
  } catch (error) {
    const text = error instanceof Error ? error.message : String(error);
    const message = unfinishedAnswer(model, signal.aborted ? 'aborted' : 'error', text, heard.content);
    yield { type: 'done', message, retryable: false };
  }
}
