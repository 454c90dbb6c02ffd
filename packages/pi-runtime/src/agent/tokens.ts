import type { Message } from '../types.js';
import { offeredTools, type SessionState } from './session-state.js';

const IMAGE = 1500;
const estimates = new WeakMap<Message, number>();

/** A guess on the high side, for messages that no provider has counted yet. */
export function estimateTokens(message: Message): number {
  const known = estimates.get(message);
  if (known !== undefined) return known;
  const { content } = message;
  const parts = typeof content === 'string' ? [textTokens(content)] : content.map(partTokens);
  const tokens = parts.reduce((sum, part) => sum + part, 10);
  estimates.set(message, tokens);
  return tokens;
}

/** What stands before the messages in every request. */
export const instructionTokens = (state: Pick<SessionState, 'systemPrompt' | 'agent' | 'found'>): number =>
  textTokens(state.systemPrompt()) +
  textTokens(JSON.stringify(offeredTools(state).map(({ description, parameters }) => ({ description, parameters }))));

function partTokens(part: Exclude<Message['content'], string>[number]): number {
  switch (part.type) {
    case 'text':
      return part.whole ? tokensOf(part.whole) : textTokens(part.text);
    case 'thinking':
      return textTokens(part.thinking);
    case 'toolCall':
      return textTokens(JSON.stringify(part.arguments)) + 20;
    case 'image':
      return IMAGE;
  }
}

/** About four letters of a Western language, or one character of a Chinese text, which takes three bytes. */
export const textTokens = (text: string): number => tokensOf({ length: text.length, bytes: Buffer.byteLength(text) });

function tokensOf({ length, bytes }: { length: number; bytes: number }): number {
  const wide = (bytes - length) / 2;
  return Math.ceil((length - wide) / 4 + wide);
}
