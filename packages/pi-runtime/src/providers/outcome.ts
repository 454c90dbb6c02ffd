import type { AssistantMessage, CacheRetention, Model, StreamEvent } from '../types.js';
import type { Answer } from './answer.js';
import type { Failure } from './failure.js';
import { readUsage, withHeard } from './usage.js';

/** Enough for the model to see what it has written. */
const MAX_UNREAD = 300;

/** A stream can end politely and still be no whole answer. */
export function incomplete({ api }: Model, answer: Answer): Failure | undefined {
  const { finish, isEndless, hasUnknownEvents } = answer;
  if (isEndless) return undefined;
  const reason = finish?.finishReason;
  // Most packages finish whatever comes; this format has an event for the end.
  const isCut = !reason || (reason.unified === 'other' && !reason.raw && api !== 'anthropic-messages');
  if (isCut && hasUnknownEvents) {
    return { message: 'The provider answered in a form that is not known here.', retryable: false };
  }
  if (isCut) return { message: 'The network connection ended before the answer was complete.', retryable: true };
  if (reason.unified === 'content-filter') {
    return { message: `The provider stopped the answer (${reason.raw ?? 'content filter'}).`, retryable: false };
  }
  if (reason.unified === 'error') {
    const text = `The provider ended the answer with an error (${reason.raw ?? 'no reason given'}).`;
    return { message: text, retryable: true };
  }
  return undefined;
}

/** The last event of the stream, which has the whole message. */
export function outcome(
  model: Model,
  answer: Answer,
  failure: Failure | 'aborted' | undefined,
  retention?: CacheRetention,
): StreamEvent {
  const { content, finish, soFar, isEndless, brokenCalls } = answer;
  const message = answerOf(model, { content, usage: readUsage(model, finish ?? withHeard(soFar, content), retention) });
  if (failure === 'aborted') return { type: 'done', message: { ...message, stopReason: 'aborted' }, retryable: false };
  if (failure) {
    const { message: errorMessage, ...advice } = failure;
    return { type: 'done', message: { ...message, stopReason: 'error', errorMessage }, ...advice };
  }
  const hasReachedLimit = isEndless || finish?.finishReason.unified === 'length';
  for (const [id, { name, input }] of brokenCalls) {
    const reason = hasReachedLimit ? { isCut: true as const } : { unread: input.slice(0, MAX_UNREAD) };
    content.push({ type: 'toolCall', id, name, arguments: {}, ...reason });
  }
  if (content.some(({ type }) => type === 'toolCall')) message.stopReason = 'toolUse';
  else if (hasReachedLimit) message.stopReason = 'length';
  return { type: 'done', message, retryable: false };
}

/** A message of this model; what is not given is empty. */
export function answerOf({ provider, id, api }: Model, fields: Partial<AssistantMessage>): AssistantMessage {
  const from = { provider, model: id, api };
  return {
    role: 'assistant',
    content: [],
    ...from,
    stopReason: 'stop',
    usage: readUsage(),
    timestamp: Date.now(),
    ...fields,
  };
}
