import type { Message } from '@ulmira/pi-runtime';
import { expect, test } from 'vitest';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { catalogText } from '../../formats/candidate-catalog.js';
import { sampleAgent } from './agent.fixture.js';
import { prepareExecutionPrompt } from './execution-prompt.js';
import { withoutRepeatedBlocks } from './repeated-blocks.js';

const asked = (prompt: string, more: Partial<AgentContext> = {}): Message => ({
  role: 'user',
  content: prepareExecutionPrompt(undefined, prompt, { ...sampleAgent, ...more }, 'run'),
  timestamp: 0,
});

test('a question repeats neither memory nor knowledge that stand above it', () => {
  const memory = { revision: 4, content: '- tea: green', complete: true, legacyImport: 'complete' } as const;
  const said: Message = { role: 'user', content: 'What is an "[Agent memory context]"?', timestamp: 0 };
  const messages = [
    asked('One'),
    asked('Two'),
    said,
    asked('Three', { memory }),
    asked('Four', { memory }),
    asked('5'),
  ];
  const sent = withoutRepeatedBlocks(messages);
  const full = sent.map((message, index) => ({ ...message, isWhole: message.content === messages[index]?.content }));
  expect(full.map(({ isWhole }) => isWhole)).toEqual([true, false, true, false, false, false]);
  expect(sent[1]?.content).toMatch(
    /\nTwo\n\n\[Agent memory context: unchanged.*\]\n\n\[Ontology context: unchanged.*\]\nCurrent execution ID: run\./,
  );
  expect(String(sent[1]?.content).length).toBeLessThan(450);
  expect(sent.map(({ content }) => String(content).includes('- tea: green'))).toEqual([
    false,
    false,
    false,
    true,
    false,
    false,
  ]);
  // Whatever is said later, the beginning stays as it was sent.
  expect(withoutRepeatedBlocks(messages.slice(0, 4))).toEqual(sent.slice(0, 4));
});

test('candidates for a request leave it once, when a later one has its own', () => {
  const items = [{ id: 'device:1', name: 'Pump' }];
  const ontologyContextBlock = catalogText({ items, offset: 0, total: 1, nextInput: null });
  const messages = ['One', 'Two', 'Three'].map((prompt) => asked(prompt, { ontologyContextBlock }));
  const sent = (count: number) => withoutRepeatedBlocks(messages.slice(0, count)).map(({ content }) => String(content));
  const [first = '', ...later] = sent(2);
  expect(first).toMatch(/\nOne\n.*\[Ontology candidates for this request: left out\]\nCurrent execution ID: run\./s);
  expect(later).toEqual([expect.stringContaining('"name":"Pump"')]);
  expect(sent(3)[0]).toBe(first);
});
