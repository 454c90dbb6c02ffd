import { isRecord } from '../json.js';
import type { Prompt } from './language-model.js';

interface Message {
  role: string;
  name?: string;
  content?: unknown;
  reasoning_details?: unknown;
  cache_control?: unknown;
}

/** Mends what the package makes of a conversation, on its way to the provider. */
export function openrouterBody(prompt: Prompt, fetch: typeof globalThis.fetch): typeof globalThis.fetch {
  return async (input, init) => {
    if (typeof init?.body !== 'string') return fetch(input, init);
    const body: { messages: Message[] } = JSON.parse(init.body);
    const messages = withWholeThinking(withMarksInside(body.messages), prompt);
    return fetch(input, { ...init, body: JSON.stringify({ ...body, messages }) });
  };
}

/**
 * The package marks every result of an answer, and beside its text. The provider looks for marks inside of texts, and a
 * request may have four of them: the last result gets the one for all.
 */
const withMarksInside = (messages: Message[]): Message[] =>
  messages.map((message, at) => {
    if (message.role !== 'tool') return message;
    const { cache_control: mark, name: _unknown, ...result } = message;
    if (!mark || messages[at + 1]?.role === 'tool') return result;
    return { ...result, content: [{ type: 'text', text: result.content, cache_control: mark }] };
  });

/** The package drops the signed thinking of an answer when an earlier one has thought the same words. */
function withWholeThinking(messages: Message[], prompt: Prompt): Message[] {
  const answers = prompt.filter((message) => message.role === 'assistant');
  return messages.map((message) => {
    if (message.role !== 'assistant') return message;
    const details = answers
      .shift()
      ?.content.flatMap((part) => part.providerOptions?.openrouter?.reasoning_details ?? []);
    const signed = details?.filter(
      (detail) => isRecord(detail) && (detail.type !== 'reasoning.text' || detail.signature),
    );
    return signed?.length ? { ...message, reasoning_details: signed } : message;
  });
}
