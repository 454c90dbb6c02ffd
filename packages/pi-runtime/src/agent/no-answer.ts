import type { ToolCallPart } from '../types.js';
import type { Answer } from './answer-stream.js';

/** An answer can end well and still be none. `lostCalls` counts those right before it whose call could not be run. */
export function withoutFalseEnd(answer: Answer, lostCalls: number): Answer {
  const { stopReason } = answer.message;
  if (stopReason === 'error' || stopReason === 'aborted') return answer;
  if (saysNothing(answer)) return failed(answer, 'The model gave no answer.', 'once');
  const lost = lostCall(answer);
  if (lost?.isCut && lostCalls >= 1) {
    const reason = `The model reached its output limit twice in the middle of a call of "${lost.name}".`;
    return failed(answer, `${reason} Ask for smaller steps.`, false);
  }
  if (lost && lostCalls >= 2) {
    return failed(
      answer,
      `The model called "${lost.name}" again and again with arguments that are no JSON object. Another model may do better.`,
      false,
    );
  }
  return answer;
}

export const saysNothing = ({ message }: Answer): boolean =>
  !message.content.some((part) => part.type === 'toolCall' || (part.type === 'text' && part.text.trim()));

/** A call of which there is nothing to run. */
export const lostCall = ({ message }: Answer): ToolCallPart | undefined =>
  message.content.find(
    (part): part is ToolCallPart => part.type === 'toolCall' && (part.isCut === true || part.unread !== undefined),
  );

const failed = ({ message }: Answer, errorMessage: string, retryable: Answer['retryable']): Answer => ({
  type: 'done',
  message: { ...message, stopReason: 'error', errorMessage },
  retryable,
});
