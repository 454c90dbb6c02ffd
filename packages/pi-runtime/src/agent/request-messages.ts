import type { ModelHistory } from '../session/history.js';
import type { Message } from '../types.js';
import { acceptableMessages } from './refused-content.js';

/** What the next request holds of the conversation. */
export function requestMessages({ summary, messages }: ModelHistory): Message[] {
  const all = acceptableMessages(messages.map(({ message }) => message));
  const known = all.flatMap((message, index) => {
    if (message.role !== 'assistant' || message.stopReason !== 'error') return [message];
    // When the model tries again the failed attempt is forgotten. When the user goes on, its text has been read.
    return all[index + 1]?.role === 'user' ? [{ ...message, stopReason: 'aborted' as const }] : [];
  });
  if (summary === undefined) return known;
  return [{ role: 'user', content: `[The conversation so far, in short]\n\n${summary}`, timestamp: 0 }, ...known];
}
