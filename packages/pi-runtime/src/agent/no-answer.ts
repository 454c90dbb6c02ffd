import type { ToolCallPart } from '../types.js';
import type { Answer } from './answer-stream.js';

interface Before {
  /** Answers in a row before this one with a call that could not be run. */
  readonly lostCalls: number;
  /** Tools have answered since the user has said something: the work can be done without another word. */
  readonly hasResults: boolean;
}

/** An answer can end well and still be none. */
export function withoutFalseEnd(answer: Answer, { lostCalls, hasResults }: Before): Answer {
  const { content, stopReason } = answer.message;
  if (stopReason === 'error' || stopReason === 'aborted') return answer;
  const says = content.some((part) => part.type === 'toolCall' || (part.type === 'text' && part.text.trim()));
  if (!says && !hasResults) return failed(answer, 'The model gave no answer.', 'once');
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
