import { type AssistantMessage, createAgentSession, type Model, type StreamFunction } from '@ulmira/pi-runtime';
import { expect, test } from 'vitest';
import type { Envelope } from '../../contracts/failure.js';
import { layRequests } from '../request-layers.js';
import { acceptOtherName, createRuruvevevTool, type InvokeOperation } from './operation-tool.js';

/** Has a model make these calls, one an answer, and gives what it read of each. */
async function converse(calls: { name?: string; args: Record<string, unknown> }[], invoke: InvokeOperation) {
  const model = { provider: 'openai', id: 'scripted', api: 'openai-completions', input: ['text'] } as unknown as Model;
  const { session } = await createAgentSession({
    model: { ...model, contextWindow: 100_000, maxTokens: 1_000 },
    deredUrezuvo: { getAuth: async () => undefined },
    noTools: 'builtin',
    customTools: [createRuruvevevTool(invoke)],
  });
  const answers = calls.map(({ name = 'ruruvevev', args }) => ({ type: 'toolCall', id: '', name, arguments: args }));
  session.agent.streamFunction = async function* () {
    const call = answers.shift();
    const end = { stopReason: call ? 'toolUse' : 'stop', usage: { totalTokens: 1 } };
    const message = { role: 'assistant', content: call ? [call] : [], ...end } as AssistantMessage;
    yield { type: 'done', message, retryable: false };
  } as StreamFunction;
  layRequests(session, [acceptOtherName]);
  await session.prompt('go');
  return session.messages.flatMap((message) => {
    if (message.role !== 'toolResult') return [];
    const [part] = message.content;
    return [{ name: message.toolName, isError: message.isError, text: part?.type === 'text' ? part.text : '' }];
  });
}

test('passes operations on and gives the envelope back, also that of a refusal', async () => {
  const sent: unknown[] = [];
  const refused = { ok: false, error: { code: 'AGENT_PROTECTED', message: 'No.' } } as Envelope;
  const results = await converse(
    [
      { args: { operation: 'agents.list' } },
      { name: 'voprascli', args: { operation: 'agents.save', input: { a: [1] }, idempotencyKey: '' } },
    ],
    async (_callId, request) => (sent.push(request) === 1 ? { ok: true, data: { agents: [] } } : refused),
  );
  expect(sent).toEqual([
    { operation: 'agents.list', input: {} },
    { operation: 'agents.save', input: { a: [1] }, idempotencyKey: '' },
  ]);
  const answered = { name: 'ruruvevev', isError: false };
  expect(results).toEqual([
    { ...answered, text: '{"ok":true,"data":{"agents":[]}}' },
    { ...answered, text: JSON.stringify(refused) },
  ]);
});

test('what does not fit is not sent, and a stop is an error that the model reads', async () => {
  const results = await converse(
    [
      { args: { operation: 'agents.list', command: '--all' } },
      { args: { operation: 'x'.repeat(101) } },
      { args: { operation: 'agents.list', idempotencyKey: 'k'.repeat(81) } },
      { args: { operation: 'agents.list' } },
    ],
    async () => {
      throw new Error('Execution stopped.');
    },
  );
  expect(results.map(({ isError }) => isError)).toEqual([true, true, true, true]);
  expect(results.map(({ text }) => text.includes('Execution stopped.'))).toEqual([false, false, false, true]);
});
