import type { ToolCallPart } from '../types.js';
import type { Answer } from './answer-stream.js';

/** An answer can end well and still be none. `cutsBefore` tells how many before it were cut off in a call. */
export function withoutFalseEnd(answer: Answer, cutsBefore: number): Answer {
  const { content, stopReason } = answer.message;
  if (stopReason === 'error' || stopReason === 'aborted') return answer;
  const says = content.some((part) => part.type === 'toolCall' || (part.type === 'text' && part.text.trim()));
  if (!says) return failed(answer, 'The model gave no answer.', 'once');
  const cut = cutCall(answer);
  if (!cut || cutsBefore === 0) return answer;
  const reason = `The model reached its output limit twice in the middle of a call of "${cut.name}".`;
  return failed(answer, `${reason} Ask for smaller steps.`, false);
}

export const cutCall = ({ message }: Answer): ToolCallPart | undefined =>
  message.content.find((part): part is ToolCallPart => part.type === 'toolCall' && part.isCut === true);

const failed = ({ message }: Answer, errorMessage: string, retryable: Answer['retryable']): Answer => ({
  type: 'done',
  message: { ...message, stopReason: 'error', errorMessage },
  retryable,
});
