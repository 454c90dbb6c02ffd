import { expect, test, vi } from 'vitest';
import type { ExecutionRecordSchema } from '../../contracts/executions/execution-record.js';
import { settle, useScriptedTime } from '../scripted-time.fixture.js';
import { agentContext, request, scriptedRuntime } from '../scripted-worker.fixture.js';
import type { EvidenceStore } from './execution-evidence.js';

useScriptedTime();

/** Every step of the store takes 10 ms, and fails while `isBroken`. */
function slowStore() {
  const saved: ExecutionRecordSchema[] = [];
  const disk = { isBroken: false };
  const step = async () => {
    await new Promise((resolve) => setTimeout(resolve, 10));
    if (disk.isBroken) throw Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC' });
  };
  const records: EvidenceStore = {
    sessionRecovery: async () => null,
    secretsOf: () => ['the-secret'],
    prepare: step,
    keepWords: step,
    async save(_agentId, current) {
      const record = structuredClone(current());
      await step();
      saved.push(record);
    },
  };
  return { records, saved, disk };
}
const trace = (label: string) => ({
  type: 'trace' as const,
  event: { kind: 'response', at: '2030-01-01T00:00:00.000Z', label, data: '{}', truncated: false },
});

test('the worker is told nothing before the evidence is on disk', async () => {
  const { records } = slowStore();
  const { runtime, workers } = scriptedRuntime({ records });
  const { id } = runtime.start(request({ context: agentContext() }));
  await vi.advanceTimersByTimeAsync(9);
  expect(workers).toHaveLength(0);
  expect(runtime.status(id).evidencePersistence).toBe('pending');
  await vi.advanceTimersByTimeAsync(1);
  expect(workers).toHaveLength(1);
  expect(runtime.status(id).evidencePersistence).toBe('saved');
});

test('a secret that the model repeats is not in the record', async () => {
  const { records, saved } = slowStore();
  const { runtime, worker } = scriptedRuntime({ records });
  runtime.start(request({ context: agentContext() }));
  await vi.advanceTimersByTimeAsync(10);
  for (const delta of ['It is "the-', 'secret".']) worker().say({ type: 'text', delta });
  worker().say({ type: 'completed' });
  await vi.advanceTimersByTimeAsync(20);
  const text = 'It is "[REDACTED]".';
  expect(saved.at(-1)).toMatchObject({ text, outcome: { outputPreview: text } });
});

test('an idle worker that ends meanwhile is replaced', async () => {
  const { records } = slowStore();
  const { runtime, worker, workers } = scriptedRuntime({ records });
  runtime.start(request());
  await settle();
  worker().say({ type: 'completed' });
  await settle();
  const { id } = runtime.start(request({ context: agentContext() }));
  worker().exit();
  await vi.advanceTimersByTimeAsync(10);
  expect([runtime.status(id).status, workers.length]).toEqual(['running', 2]);
});

test('after the end of the application nothing is started any more, and no end is told', async () => {
  const { records, saved } = slowStore();
  const { runtime, workers, events } = scriptedRuntime({ records });
  runtime.start(request({ context: agentContext() }));
  runtime.dispose();
  await vi.advanceTimersByTimeAsync(20);
  expect([workers, events, saved]).toEqual([[], [], []]);
});

test('without evidence no work is started, nor after a cancel in the meantime', async () => {
  const { records, disk } = slowStore();
  const { runtime, workers } = scriptedRuntime({ records });
  const cancelled = runtime.run(request({ context: agentContext() }));
  runtime.cancel(runtime.status().id).catch(() => {});
  await vi.advanceTimersByTimeAsync(20);
  expect((await cancelled).outcome.status).toBe('cancelled');

  disk.isBroken = true;
  const failed = runtime.run(request({ context: agentContext() }));
  await vi.advanceTimersByTimeAsync(20);
  expect((await failed).outcome).toMatchObject({
    status: 'failed',
    failure: {
      code: 'AGENT_STORAGE_FAILED',
      message: expect.stringMatching(/No model work was started\. The disk is full/),
    },
  });
  expect(workers).toHaveLength(0);
});

test('text costs no save, many events at once cost two, and the final record comes last', async () => {
  const { records, saved } = slowStore();
  const { runtime, worker } = scriptedRuntime({ records });
  const run = runtime.run(request({ context: agentContext() }));
  await vi.advanceTimersByTimeAsync(10);
  worker().say({ type: 'text', delta: 'Hello' });
  await vi.advanceTimersByTimeAsync(50);
  expect(saved).toHaveLength(0);

  for (const label of ['one', 'two', 'three', 'four']) worker().say(trace(label));
  worker().say({ type: 'completed' });
  expect(runtime.isBusy('writer')).toBe(true);
  await vi.advanceTimersByTimeAsync(50);
  expect(saved.map(({ outcome, analysis }) => [outcome.status, analysis?.events.length])).toEqual([
    ['running', 1],
    ['running', 4],
    ['succeeded', 4],
  ]);
  expect((await run).outcome).toMatchObject(saved.at(-1)?.outcome ?? {});
});

test('an execution whose evidence has gaps is stopped and has failed, whatever its worker says', async () => {
  const { records, saved, disk } = slowStore();
  const { runtime, worker } = scriptedRuntime({ records });
  const run = runtime.run(request({ context: agentContext() }));
  await vi.advanceTimersByTimeAsync(10);
  disk.isBroken = true;
  worker().say(trace('lost'));
  await vi.advanceTimersByTimeAsync(10);
  expect(worker().heard.at(-1)).toMatchObject({ type: 'abort' });
  disk.isBroken = false;
  worker().say({ type: 'completed' });
  await vi.advanceTimersByTimeAsync(10);
  const failure = {
    code: 'AGENT_STORAGE_FAILED',
    message: expect.stringMatching(/could not be fully saved.*The disk is full/),
  };
  expect((await run).outcome).toMatchObject({ status: 'failed', failure });
  expect(saved.at(-1)?.outcome).toMatchObject({ status: 'failed', failure });
});

test('a success that cannot be recorded is none', async () => {
  const { records, disk } = slowStore();
  const { runtime, worker, events } = scriptedRuntime({ records });
  const run = runtime.run(request({ context: agentContext() }));
  await vi.advanceTimersByTimeAsync(10);
  disk.isBroken = true;
  worker().say({ type: 'completed' });
  await vi.advanceTimersByTimeAsync(10);
  expect((await run).outcome).toMatchObject({
    status: 'failed',
    evidencePersistence: 'failed',
    failure: {
      code: 'AGENT_STORAGE_FAILED',
      message: expect.stringMatching(/Final execution evidence.*The disk is full/),
    },
  });
  expect(events.map(({ type }) => type)).toEqual(['failed']);
});

test('what warming the prompt cache costs is recorded once, also after the end', async () => {
  const { records, saved, disk } = slowStore();
  const { runtime, worker } = scriptedRuntime({ records });
  const { id } = runtime.start(request({ context: agentContext() }));
  await vi.advanceTimersByTimeAsync(10);
  worker().say({ type: 'completed' });
  await vi.advanceTimersByTimeAsync(10);
  const usage = { input: 1, output: 1, cacheRead: 0, cacheWrite: 0, totalTokens: 2, estimatedUSD: null };
  worker().say({ type: 'cache_usage', entryId: 'first', usage });
  worker().say({ type: 'cache_usage', entryId: 'first', usage });
  await vi.advanceTimersByTimeAsync(10);
  expect(runtime.analysis(id)?.usage).toEqual([usage]);
  expect(saved.at(-1)).toMatchObject({ outcome: { status: 'succeeded' }, analysis: { usage: [usage] } });

  disk.isBroken = true;
  worker().say({ type: 'cache_usage', entryId: 'second', usage });
  await vi.advanceTimersByTimeAsync(10);
  expect(worker().heard.at(-1)).toEqual({ type: 'cache_stop' });
  expect(runtime.status(id).evidencePersistence).toBe('failed');
});

test('runs without an agent and throw-away runs leave no evidence; the worker of the latter goes with them', async () => {
  const { records, saved } = slowStore();
  const { runtime, worker } = scriptedRuntime({ records });
  for (const context of [undefined, agentContext({ ephemeral: true })]) {
    const run = runtime.run(request({ context }));
    await settle();
    worker().say(trace('seen'));
    worker().say({ type: 'completed' });
    expect((await run).outcome.evidencePersistence).toBeUndefined();
    expect(worker().isKilled).toBe(context !== undefined);
  }
  expect(saved).toEqual([]);
});
