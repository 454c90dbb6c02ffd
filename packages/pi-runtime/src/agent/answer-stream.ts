import { answerOf } from '../providers/outcome.js';
import { HeardAnswer } from '../session/heard-answer.js';
import type { Model, StreamEvent } from '../types.js';
import { untilStopped } from '../until-stopped.js';

export type Answer = Extract<StreamEvent, { type: 'done' }>;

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
    const errorMessage = error instanceof Error ? error.message : String(error);
    const stopReason = signal.aborted ? 'aborted' : 'error';
    const message = answerOf(model, { content: heard.content, stopReason, errorMessage });
    yield { type: 'done', message, retryable: false };
  }
}
