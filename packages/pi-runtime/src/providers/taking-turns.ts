import type { Prompt } from './language-model.js';

type UserContent = Extract<Prompt[number], { role: 'user' }>['content'];

const GAP = { type: 'text', text: '\n\n' } as const;

/**
 * Mistral and the templates of many local models refuse a user who speaks twice, as after an answer that failed, or
 * right after a tool, and a model that does, as where the call between its words was taken out.
 */
export function takingTurns(prompt: Prompt): Prompt {
  const turns: Prompt = [];
  for (const message of prompt) {
    const before = turns.at(-1);
    if (message.role === 'user' && before?.role === 'user') {
      turns[turns.length - 1] = { ...before, content: joined(before.content, message.content) };
      continue;
    }
    if (message.role === 'assistant' && before?.role === 'assistant') {
      turns[turns.length - 1] = { ...before, content: [...before.content, GAP, ...message.content] };
      continue;
    }
    if (message.role === 'user' && before?.role === 'tool') {
      turns.push({ role: 'assistant', content: [{ type: 'text', text: 'I have the results.' }] });
    }
    turns.push(message);
  }
  return turns;
}

function joined(one: UserContent, other: UserContent): UserContent {
  const last = one.at(-1);
  const [first, ...rest] = other;
  if (last?.type !== 'text' || first?.type !== 'text') return [...one, ...other];
  return [...one.slice(0, -1), { ...last, text: `${last.text}\n\n${first.text}` }, ...rest];
}
