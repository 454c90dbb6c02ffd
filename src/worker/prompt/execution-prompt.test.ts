import { SessionManager } from '@ulmira/pi-runtime';
import { afterEach, expect, test, vi } from 'vitest';
import { promptHash } from '../../formats/conversation-message.js';
import { visibleMessages } from '../../formats/visible-messages.js';
import { sampleAgent } from './agent.fixture.js';
import { prepareExecutionPrompt } from './execution-prompt.js';

const time = new Date('2026-10-03T04:05:06.007Z');
afterEach(() => vi.unstubAllEnvs());

test('the model reads the context, the memory and what is known; the user sees what they wrote', async () => {
  vi.stubEnv('TZ', 'UTC');
  const conversation = SessionManager.inMemory();
  const prompt = prepareExecutionPrompt(conversation, '下次聚會是什麼時候？', sampleAgent, 'execution-1', time);
  await expect(`${prompt}\n`).toMatchFileSnapshot('sample-execution-prompt.txt');

  conversation.append({ type: 'message', message: { role: 'user', content: prompt, timestamp: 0 } });
  expect(visibleMessages(conversation.entries)).toMatchObject([
    { role: 'user', content: '下次聚會是什麼時候？', executionId: 'execution-1' },
  ]);
});

test('runs without an agent leave no note and get no more than the context', () => {
  const prompt = prepareExecutionPrompt(undefined, 'Say OK.', undefined, 'execution-1', time);
  expect(prompt).toMatch(/^\[Execution context\]\n(.+\n){3}\[\/Execution context\]\n\nSay OK\.$/);
  expect(promptHash(prompt)).toHaveLength(64);
});

test('an agent without the tool for operations is not told to use it', () => {
  const resourceSelection = { tools: ['read' as const], plugins: [], skills: [], connections: [] };
  const prompt = prepareExecutionPrompt(undefined, 'Hello', { ...sampleAgent, resourceSelection }, 'execution-1', time);
  expect(prompt).toContain('[Agent memory context]');
  expect(prompt).not.toContain('ruruvevev');
});
