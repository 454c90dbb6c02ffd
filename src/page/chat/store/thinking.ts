import type { ChatState } from './chat-state.js';

export const MAX_THINKING_CHARS = 64_000;

type Thinking = Pick<ChatState, 'thinking' | 'thinkingBlockStart' | 'thinkingTruncated'>;

export const noThinking: Thinking = { thinking: '', thinkingBlockStart: 0, thinkingTruncated: false };

/** A block of thoughts arrives in pieces, and then once more as a whole. */
export function addThinking(
  { thinking, thinkingBlockStart, thinkingTruncated }: Thinking,
  { phase, text }: { phase: 'start' | 'delta' | 'end'; text: string },
): Thinking {
  const before = phase === 'end' ? thinking.slice(0, thinkingBlockStart) : thinking;
  const content = `${before}${phase === 'start' && before ? '\n\n' : ''}${text}`;
  return {
    thinking: content.slice(0, MAX_THINKING_CHARS),
    thinkingBlockStart: phase === 'start' ? Math.min(content.length, MAX_THINKING_CHARS) : thinkingBlockStart,
    thinkingTruncated: thinkingTruncated || content.length > MAX_THINKING_CHARS,
  };
}
