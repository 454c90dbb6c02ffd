import { expect, test, vi } from 'vitest';
import type { Envelope } from '../contracts/failure.js';
import type { FileAccessAuthorizer } from './access/authorities.js';
import type { AgentRuntimeOptions } from './agent-runtime.js';
import type { OperationInvoker } from './operation-calls.js';
import { settle, useScriptedTime } from './scripted-time.fixture.js';
import { agentContext, request, scriptedRuntime } from './scripted-worker.fixture.js';

useScriptedTime();
const answering = (invoke: OperationInvoker, options: Partial<AgentRuntimeOptions> = {}) =>
  scriptedRuntime({ ...options, authorities: { invoke } });
const creator = request({ target: { id: 'create-agent', name: 'Create agent', kind: 'create' } });
const call = (operation: string, callId = 'call-1') => ({
  type: 'operation_request' as const,
  callId,
  request: { operation, input: {} },
});

test('every request gets one answer, and the end waits for those under way', async () => {
  let answer = (_result: Envelope) => {};
  const { runtime, worker } = answering(async ({ operation }) => {
    if (operation === 'agents.get') throw new Error('a fault of ours');
    return new Promise((resolve) => {
      answer = resolve;
    });
  });
  const run = runtime.run(request());
  await settle();
  const tool = { callId: 'call-2', name: 'ruruvevev', startedAt: '2030-01-01', endedAt: null, status: 'running' };
  worker().say({ type: 'tool', tool });
  worker().say(call('agents.get'));
  worker().say(call('agents.list', 'call-2'));
  await settle();
  worker().say({ type: 'completed' });
  await settle();
  expect(runtime.isBusy()).toBe(true);
  answer({ ok: true, data: {} });
  await run;
  worker().say(call('agents.list', 'call-3'));
  await settle();
  expect(worker().heard.slice(1)).toMatchObject([
    { type: 'operation_result', callId: 'call-1', result: { ok: false, error: { code: 'INTERNAL_ERROR' } } },
    { type: 'operation_result', callId: 'call-2', result: { ok: true } },
  ]);
});

test('after a stop nothing reaches the application, and what runs there is told to stop', async () => {
  const invoker = vi.fn(
    async (_request, _execution, _callId, signal: AbortSignal): Promise<Envelope> =>
      new Promise((resolve) => signal.addEventListener('abort', () => resolve({ ok: true, data: {} }))),
  );
  const { runtime, worker } = answering(invoker);
  runtime.start(request());
  await settle();
  worker().say(call('agents.list'));
  const cancelled = runtime.cancel(runtime.status().id);
  worker().say(call('agents.list', 'call-2'));
  await settle();
  expect(invoker).toHaveBeenCalledTimes(1);
  expect(worker().heard).toContainEqual(
    expect.objectContaining({ callId: 'call-2', result: expect.objectContaining({ ok: false }) }),
  );
  worker().say({ type: 'cancelled' });
  expect((await cancelled).status).toBe('cancelled');
});

test.each(['itself', 'each other'])('agents that stop %s do not wait for ever', async (whom) => {
  const { runtime, workers } = answering(async (_request, execution) => {
    await new Promise((resolve) => setTimeout(resolve, 1)); // until both have asked
    const other = execution.target.id === 'create-agent' ? 'writer' : 'create-agent';
    const victim = runtime.activeExecutionId(whom === 'itself' ? execution.target.id : other);
    return { ok: true, data: await runtime.cancel(victim ?? '') };
  });
  const runs = [runtime.run(creator), ...(whom === 'itself' ? [] : [runtime.run(request())])];
  await settle();
  for (const worker of workers) worker.say(call('execution.cancel'));
  await vi.advanceTimersByTimeAsync(1);
  for (const worker of workers) {
    expect(worker.heard.at(-1)).toMatchObject({ result: { ok: true, data: { progress: 'Stopping…' } } });
    worker.say({ type: 'cancelled' });
  }
  for (const run of runs) expect((await run).outcome.status).toBe('cancelled');
});

test('what the application runs for an agent is stopped with it', async () => {
  const check = request({ target: { id: 'provider-check', name: 'Provider check', kind: 'ask' } });
  const { runtime, workers } = answering(async () => ({ ok: true, data: await runtime.run(check) }));
  const run = runtime.run(request());
  await settle();
  workers[0]?.say(call('provider.check'));
  await settle();
  runtime.cancel(runtime.activeExecutionId('writer') ?? '').catch(() => {});
  await settle();
  expect(workers[1]?.heard.at(-1)).toMatchObject({ type: 'abort' });
  for (const worker of workers) worker.say({ type: 'cancelled' });
  expect((await run).outcome.status).toBe('cancelled');
});

test('an unfinished creation of an agent tells what it has done, once and before its end', async () => {
  const saved: OperationInvoker = async () => ({ ok: true, data: { id: 'agent-1', name: '`<Poet>`', revision: 2 } });
  const { runtime, worker, events } = answering(saved, { timeoutMs: () => 1_000 });
  const run = runtime.run(creator);
  await settle();
  const tool = { callId: 'call-1', name: 'ruruvevev', startedAt: '2030-01-01', endedAt: null, status: 'running' };
  worker().say({ type: 'tool', tool });
  worker().say(call('agents.create'));
  await vi.advanceTimersByTimeAsync(1_000);
  worker().say({ type: 'cancelled' });
  const { text, outcome } = await run;
  expect(text).toMatch(/^\*\*Application recovery summary\*\*\n\n[\s\S]*- Saved Agent "Poet" `agent-1`, revision 2\. /);
  expect(outcome.failure?.message).toMatch(/^The creation conversation timed out\./);
  expect(events.slice(-2)).toEqual([
    { type: 'text', executionId: outcome.id, delta: `\n\n${text}` },
    { type: 'failed', executionId: outcome.id, code: 'EXECUTION_TIMEOUT', message: outcome.failure?.message },
  ]);
});

test('a permission counts only while the agent works, and silence or failure means no', async () => {
  let allow = (_yes: boolean) => {};
  const answersOf: Readonly<Record<string, () => boolean | Promise<boolean>>> = {
    '/failing': () => Promise.reject(new Error('unreadable')),
    '/allowed': () => true,
    '/too-late': () =>
      new Promise((resolve) => {
        allow = resolve;
      }),
  };
  const fileAccess: FileAccessAuthorizer = (_context, [path = '']) => answersOf[path]?.() ?? false;
  const { runtime, worker } = scriptedRuntime({ authorities: { fileAccess } });
  const ask = (path: string) => worker().say({ type: 'file_access_request', callId: path, paths: [path] });
  runtime.start(request({ context: agentContext() }));
  await settle();
  for (const path of ['/failing', '/allowed']) ask(path);
  await settle();
  ask('/too-late');
  runtime.cancel(runtime.status().id).catch(() => {});
  allow(true);
  await settle();
  const answers = worker().heard.filter((heard) => heard.type === 'file_access_result');
  expect(answers.map(({ callId, allowed }) => [callId, allowed])).toEqual([
    ['/failing', false],
    ['/allowed', true],
    ['/too-late', false],
  ]);

  const alone = scriptedRuntime();
  alone.runtime.start(request({ context: agentContext() }));
  await settle();
  alone.worker().say({ type: 'file_access_request', callId: 'nobody-to-ask', paths: ['/allowed'] });
  await settle();
  expect(alone.worker().heard.at(-1)).toMatchObject({ callId: 'nobody-to-ask', allowed: false });
});
