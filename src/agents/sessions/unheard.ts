import type { UnheardWords } from '../../formats/unheard-words.js';
import type { Turn } from './turns.js';
import type { SaidMessage } from './visible-conversation.js';

/** The messages with what the user has said to executions and the conversation does not have, where it was said. */
export function withUnheard(
  messages: readonly SaidMessage[],
  turns: readonly Turn[],
  unheard: readonly UnheardWords[],
): readonly SaidMessage[] {
  const all = [...messages];
  for (const { executionId, words } of unheard) {
    const position = turns.findIndex((turn) => turn.executionId === executionId);
    const isRunning = turns[position]?.status === 'running';
    const isOwn = (message: SaidMessage) =>
      message.role === 'user' && (message.executionId ?? executionId) === executionId;
    const said = isRunning ? words.slice(0, 1) : words; // whatever was added waits to be read
    const missing = said.filter((text) => !messages.some((message) => isOwn(message) && message.text === text));
    const later = new Set<string | undefined>(turns.slice(position + 1).map((turn) => turn.executionId));
    const next = all.findIndex((message) => later.has(message.executionId));
    const added = missing.map((text, index) => ({
      role: 'user' as const,
      text,
      sourceId: `${executionId}-unheard-${index}`,
      executionId,
      kind: isRunning ? ('pending' as const) : ('partial' as const), // no agent has read it, and none will
      activity: false,
    }));
    all.splice(next < 0 ? all.length : next, 0, ...added);
  }
  return all;
}
