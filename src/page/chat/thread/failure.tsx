import { Notice } from '../../shared/kit/notice.js';
import { useChat } from '../conversation.js';
import type { ChatState } from '../store/chat-state.js';

/** The execution that has failed last, when it has left an answer. */
function failedExecution({ messages }: ChatState): string | undefined {
  const last = messages.at(-1);
  return last?.role === 'assistant' && last.executionStatus === 'failed' ? last.executionId : undefined;
}

/** Why the last turn has failed: in the answer that it has left, or else below the conversation. */
export function Failure({ executionId }: { executionId?: string | undefined }) {
  const error = useChat((chat) => failedExecution(chat) === executionId && chat.error);
  return error && <Notice tone="bad">{error}</Notice>;
}
