import type { Message } from '@ulmira/pi-runtime';
import { hasCatalog, withoutCatalog } from '../../formats/candidate-catalog.js';

/** What stands behind a prompt, such as the agent's memory with the rules for it. */
const block = /\n\n\[([A-Z][a-z ]+ context)\]\n.*?\n\[\/\1\]/gs;

/**
 * Leaves one line of a block that equals the last one of its name: conversations hold it once for each question. What
 * becomes of a message depends only on those above it, so that providers find the beginning in their cache. The candidates
 * for a request are the exception: they leave it once, when a later request has its own.
 */
export function withoutRepeatedBlocks(messages: readonly Message[]): readonly Message[] {
  const last = new Map<string, string>();
  const shorten = (text: string) =>
    text.replace(block, (whole, name: string) => {
      if (last.get(name) === whole) return `\n\n[${name}: unchanged, as it stands above]`;
      last.set(name, whole);
      return whole;
    });
  const latest = messages.findLastIndex((message) => textsOf(message).some(hasCatalog));
  return messages.map((message, at) => {
    if (message.role !== 'user') return message;
    const left = (text: string) => shorten(at < latest ? withoutCatalog(text) : text);
    const { content } = message;
    if (typeof content === 'string') return { ...message, content: left(content) };
    return {
      ...message,
      content: content.map((part) => (part.type === 'text' ? { ...part, text: left(part.text) } : part)),
    };
  });
}

function textsOf({ role, content }: Message): readonly string[] {
  if (role !== 'user') return [];
  if (typeof content === 'string') return [content];
  return content.flatMap((part) => (part.type === 'text' ? [part.text] : []));
}
