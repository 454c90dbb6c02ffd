import type { Message } from '../types.js';
import { cutText } from './cut-text.js';

const SHOWN = { user: 10_000, assistant: 4000, toolResult: 2000 };

/** A message as someone would read it who only wants to know what happened. */
export function transcript(message: Message, limit: number): string {
  const text = cutText(messageText(message), Math.min(SHOWN[message.role], limit));
  if (message.role === 'user') return `User: ${text}`;
  if (message.role === 'toolResult') return `${message.isError ? 'Failure' : 'Result'} of ${message.toolName}: ${text}`;
  const calls = message.content.flatMap((part) =>
    part.type === 'toolCall' ? [`Calls ${part.name}: ${cutText(JSON.stringify(part.arguments), 1000)}`] : [],
  );
  return [`Assistant: ${text}`, ...calls].join('\n');
}

export function messageText({ content }: Message): string {
  if (typeof content === 'string') return content;
  return content.flatMap((part) => (part.type === 'text' ? [part.text] : [])).join('\n');
}
