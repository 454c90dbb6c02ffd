import type { ChatState } from './chat-state.js';

/** So much of a reply is saved, and as much of its thoughts. What is longer would only hold the window up. */
export const MAX_WRITTEN_CHARS = 64_000;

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
    thinking: content.slice(0, MAX_WRITTEN_CHARS),
    thinkingBlockStart: phase === 'start' ? Math.min(content.length, MAX_WRITTEN_CHARS) : thinkingBlockStart,
    thinkingTruncated: thinkingTruncated || content.length > MAX_WRITTEN_CHARS,
  };
}
