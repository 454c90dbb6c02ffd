import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import type { ExecutionMessageSchema } from '../contracts/executions/execution-message.js';
import { settle, useScriptedTime } from './scripted-time.fixture.js';
import { request, scriptedRuntime } from './scripted-worker.fixture.js';

useScriptedTime();

async function running() {
  const scripted = scriptedRuntime();
  const { id: executionId } = scripted.runtime.start(request());
  await settle();
  const message = (changes: Partial<ExecutionMessageSchema> = {}): ExecutionMessageSchema => ({
    executionId,
    messageId: randomUUID(),
    mode: 'steer',
    text: 'Shorter, please.',
    ...changes,
  });
  return { ...scripted, executionId, message };
}

test('a message is sent once and its receipt follows it, also past the end', async () => {
  const { runtime, worker, events, message } = await running();
  const first = message();
  expect(runtime.submitMessage(first)).toMatchObject({ messageId: first.messageId, status: 'pending' });
  expect(runtime.submitMessage(first).status).toBe('pending');
  expect(() => runtime.submitMessage({ ...first, text: 'Longer!' })).toThrow(/already belongs to different input/);
  expect(worker().heard.slice(1)).toEqual([{ type: 'input', ...first }]);

  const open = message({ mode: 'followUp' });
  runtime.submitMessage(open);
  const receipt = (status: string) => ({ ...runtime.submitMessage(first), status });
  worker().say({ type: 'input', receipt: receipt('queued') });
  worker().say({ type: 'input', receipt: receipt('delivered') });
  worker().say({ type: 'input', receipt: receipt('cancelled') });
  worker().say({ type: 'completed' });
  await settle();
  expect(runtime.submitMessage(first).status).toBe('delivered');
  expect(events.map((event) => (event.type === 'input' ? event.receipt.status : event.type))).toEqual([
    'queued',
    'delivered',
    'cancelled', // the open one, before the end is told
    'completed',
  ]);
  expect(() => runtime.submitMessage(message())).toThrow(/no longer accepting messages/);
});

test('an execution takes 32 messages, whatever became of them', async () => {
  const { runtime, worker, message } = await running();
  worker().isDeaf = true;
  const first = message();
  expect(runtime.submitMessage(first).status).toBe('rejected');
  for (let index = 1; index < 32; index++) runtime.submitMessage(message());
  expect(() => runtime.submitMessage(message())).toThrow(/32-message limit/);
  expect(runtime.submitMessage(first).status).toBe('rejected');
});
