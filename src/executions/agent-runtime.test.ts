import { randomUUID } from 'node:crypto';
import { expect, test, vi } from 'vitest';
import { settle, useScriptedTime } from './scripted-time.fixture.js';
import { agentContext, request, scriptedRuntime } from './scripted-worker.fixture.js';

useScriptedTime();

const warmCache = {
  provider: 'openai',
  model: 'scripted',
  effective: { retention: 'short', warming: 'idle', showNotices: true },
  observedAt: '2030-01-01T00:00:00.000Z',
  lifetimeSeconds: 300,
  state: 'scheduled',
  reason: null,
  nextWarmAt: null,
  expectedSavingsUSD: null,
  subscription: false,
};

test('a run streams its answer and ends with one terminal event; the worker stays for the next', async () => {
  const { runtime, workers, worker, events } = scriptedRuntime();
  const { id, status } = runtime.start(request());
  await settle();
  expect(status).toBe('running');
  expect(worker().heard).toMatchObject([{ type: 'start', executionId: id, prompt: 'Write.', intent: 'conversation' }]);
  worker().say({ type: 'text', delta: 'Once upon' });
  worker().say({ type: 'text', delta: ' a time' });
  worker().say({ type: 'completed' });
  worker().say({ type: 'failed', kind: 'failed', detail: 'too late' });
  await settle();
  expect(runtime.status(id)).toMatchObject({ status: 'succeeded', outputPreview: 'Once upon a time', progress: '' });
  expect(events.map(({ type }) => type)).toEqual(['text', 'text', 'completed']);

  const next = runtime.run(request({ prompt: 'More.' }));
  await settle();
  worker().say({ type: 'text', delta: 'The end.' });
  worker().say({ type: 'completed' });
  expect(await next).toMatchObject({ text: 'The end.', outcome: { status: 'succeeded', failure: null } });
  expect(workers).toHaveLength(1);
});

test('a broken attempt leaves nothing, and a blank line stands between two answers', async () => {
  const { runtime, worker } = scriptedRuntime();
  const run = runtime.run(request());
  await settle();
  const answer = (id: string, executionId: string, ...words: string[]) => {
    const message = { id, executionId, role: 'assistant', text: '', kind: 'pending' };
    worker().say({ type: 'conversation', phase: 'start', message });
    for (const delta of words) worker().say({ type: 'text', delta });
  };
  const [executionId, first, second, third] = [runtime.status().id, randomUUID(), randomUUID(), randomUUID()];
  answer(first, executionId, 'I ', 'look.');
  answer(second, executionId, 'It is h');
  answer(second, executionId);
  answer(third, executionId, 'It is ', 'here.');
  worker().say({ type: 'completed' });
  expect(await run).toMatchObject({ text: 'I look.\n\nIt is here.' });
});

test.each([
  [{ type: 'cancelled' }, 'cancelled', undefined],
  [{ type: 'failed', kind: 'credential-missing', detail: '' }, 'failed', 'PROVIDER_CREDENTIAL_MISSING'],
  [{ type: 'failed', kind: 'credential-rejected', detail: 'no' }, 'failed', 'PROVIDER_CREDENTIAL_REJECTED'],
  [{ type: 'failed', kind: 'model-unavailable', detail: 'no' }, 'failed', 'MODEL_UNAVAILABLE'],
  [{ type: 'failed', kind: 'timeout', detail: 'no' }, 'failed', 'EXECUTION_TIMEOUT'],
  [{ type: 'failed', kind: 'unheard-of', detail: 'no' }, 'failed', 'EXECUTION_FAILED'],
] as const)('the worker ends with %o', async (event, status, code) => {
  const { runtime, worker } = scriptedRuntime();
  const run = runtime.run(request());
  await settle();
  worker().say({ ...event });
  const { outcome } = await run;
  expect([outcome.status, outcome.failure?.code]).toEqual([status, code]);
});

test('a second execution of a target is refused, that of another target is not', async () => {
  const { runtime, workers } = scriptedRuntime();
  const { id } = runtime.start(request());
  expect(() => runtime.start(request())).toThrow(
    expect.objectContaining({ code: 'EXECUTION_BUSY', detail: expect.stringContaining(`Active execution: ${id}.`) }),
  );
  runtime.start(request({ target: { id: 'other', name: 'Other', kind: 'agent' } }));
  await settle();
  expect(workers).toHaveLength(2);
});

test.each([
  ['cancelled', 'cancelled', undefined],
  ['time-limit', 'failed', 'EXECUTION_TIMEOUT'],
])('a worker that does not stop is killed after the grace time: %s', async (reason, status, code) => {
  const { runtime, workers, worker, events } = scriptedRuntime({ timeoutMs: () => 60_000 });
  const run = runtime.run(request());
  await settle();
  if (reason === 'cancelled') runtime.cancel(runtime.status().id).catch(() => {});
  else await vi.advanceTimersByTimeAsync(60_000);
  expect(worker().heard.at(-1)).toMatchObject({ type: 'abort' });
  await vi.advanceTimersByTimeAsync(4_999);
  expect(runtime.isBusy()).toBe(true);
  await vi.advanceTimersByTimeAsync(1);
  const { outcome } = await run;
  expect([outcome.status, outcome.failure?.code, worker().isKilled]).toEqual([status, code, true]);
  worker().say({ type: 'completed' });
  expect(events).toHaveLength(1);

  runtime.start(request());
  await settle();
  expect(workers).toHaveLength(2);
});

test.each([
  ['the limit for all', 60_000, undefined],
  ['a limit of its own', 120_000, 60_000],
])('what ran out of time by %s has failed, also when its worker says "cancelled"', async (_, all, own) => {
  const { runtime, worker, events } = scriptedRuntime({ timeoutMs: () => all });
  runtime.start(request({ timeoutMs: own }));
  await vi.advanceTimersByTimeAsync(60_000);
  worker().say({ type: 'cancelled' });
  await settle();
  expect(events).toEqual([
    expect.objectContaining({
      type: 'failed',
      code: 'EXECUTION_TIMEOUT',
      message: expect.stringMatching(/time limit/),
    }),
  ]);
});

test('limits: none, and one beyond what a timer can hold', async () => {
  for (const limit of [null, 0, 2 ** 40]) {
    const { runtime } = scriptedRuntime({ timeoutMs: () => limit });
    runtime.start(request());
    await vi.advanceTimersByTimeAsync(86_400_000);
    expect(runtime.isBusy()).toBe(true);
  }
});

test('a worker that ends or cannot start fails the execution, and the next one gets a new worker', async () => {
  const { runtime, workers, worker } = scriptedRuntime();
  const run = runtime.run(request({ context: agentContext() }));
  await settle();
  expect(runtime.currentSession('/workspace/agents/writer')).not.toBeNull();
  worker().exit();
  expect((await run).outcome).toMatchObject({
    status: 'failed',
    failure: { code: 'RUNTIME_UNAVAILABLE', message: '' },
  });
  expect(runtime.currentSession('/workspace/agents/writer')).toBeNull();
  runtime.start(request());
  await settle();
  expect(workers).toHaveLength(2);

  const broken = scriptedRuntime({
    fork: () => {
      throw new Error('no processes left');
    },
  });
  expect((await broken.runtime.run(request())).outcome.failure?.code).toBe('RUNTIME_UNAVAILABLE');
});

test('an idle worker ends after some minutes, unless it keeps the prompt cache warm', async () => {
  const { runtime, worker, workers } = scriptedRuntime();
  const run = async () => {
    const ended = runtime.run(request());
    await settle();
    worker().say({ type: 'completed' });
    await ended;
  };
  await run();
  await vi.advanceTimersByTimeAsync(4 * 60_000);
  await run();
  await vi.advanceTimersByTimeAsync(4 * 60_000);
  expect([workers.length, worker().isKilled]).toEqual([1, false]);

  const cache = { ...warmCache, executionId: runtime.status().id };
  worker().say({ type: 'cache_status', state: cache });
  await vi.advanceTimersByTimeAsync(60 * 60_000);
  expect(worker().isKilled).toBe(false);
  worker().say({ type: 'cache_status', state: { ...cache, state: 'inactive' } });
  await vi.advanceTimersByTimeAsync(5 * 60_000);
  expect(worker().isKilled).toBe(true);
});

test('a few idle workers are kept, those used last, and one that has died is replaced', async () => {
  const { runtime, workers, worker } = scriptedRuntime();
  const target = (name: string) => request({ target: { id: name, name, kind: 'agent' } });
  const run = async (name: string) => {
    const ended = runtime.run(target(name));
    await settle();
    worker().say({ type: 'completed' });
    await ended;
  };
  runtime.start(target('busy'));
  await settle();
  for (const name of 'abcdefghij') await run(name);
  expect(workers.map(({ isKilled }) => isKilled)).toEqual([false, true, true, ...Array(8).fill(false)]);
  worker().isDeaf = true;
  runtime.start(target('j'));
  await settle();
  expect(workers).toHaveLength(12);
  expect(worker().started).toHaveLength(1);
});

test('nonsense, other targets and replaced workers are not heard', async () => {
  const { runtime, workers, events } = scriptedRuntime();
  const { id } = runtime.start(request());
  runtime.start(request({ target: { id: 'other', name: 'Other', kind: 'agent' } }));
  await settle();
  const [first, second] = workers;
  for (const message of [undefined, 'hello', [], { type: 'text' }, { type: 'bye', executionId: id }]) {
    first?.sayRaw(message);
  }
  second?.say({ type: 'text', executionId: id, delta: 'false words' });
  second?.say({ type: 'completed', executionId: id });
  await settle();
  expect([events, runtime.status(id).status]).toEqual([[], 'running']);

  await Promise.all([runtime.cancelTarget('writer'), vi.advanceTimersByTimeAsync(5_000)]);
  const again = runtime.start(request());
  await settle();
  first?.say({ type: 'completed', executionId: again.id });
  first?.exit();
  await settle();
  expect(runtime.status(again.id).status).toBe('running');
});

test('the answer is kept up to its limit, and published whole', async () => {
  const { runtime, worker, events } = scriptedRuntime();
  const { id } = runtime.start(request());
  await settle();
  worker().say({ type: 'text', delta: 'x'.repeat(63_998) });
  worker().say({ type: 'text', delta: 'é🙂y' });
  expect(runtime.status(id)).toMatchObject({ outputBytes: 64_000, outputComplete: false });
  worker().say({ type: 'text', delta: 'z' });
  expect(runtime.status(id).outputBytes).toBe(64_000);
  expect(events).toContainEqual({ type: 'text', executionId: id, delta: 'é🙂y' });
});

test('twenty executions are remembered, and those that run beside them', async () => {
  const { runtime, worker } = scriptedRuntime();
  const running = runtime.start(request());
  const other = request({ target: { id: 'other', name: 'Other', kind: 'agent' } });
  const ids: string[] = [];
  for (let index = 0; index < 21; index++) {
    ids.push(runtime.start(other).id);
    await settle();
    worker().say({ type: 'text', delta: 'x'.repeat(901) });
    worker().say({ type: 'completed' });
    await settle();
  }
  expect(runtime.isLive(running.id)).toBe(true);
  const [oldest = '', second = '', third = ''] = ids;
  for (const forgotten of [oldest, second]) {
    expect(() => runtime.output({ executionId: forgotten })).toThrow(
      expect.objectContaining({ code: 'EXECUTION_NOT_FOUND' }),
    );
  }
  const page = runtime.output({ executionId: third });
  expect(page).toMatchObject({ complete: false, totalBytes: 901 });
  expect(runtime.output({ executionId: third, cursor: page.nextCursor ?? '' })).toMatchObject({
    text: 'x',
    nextCursor: null,
  });
  expect(() => runtime.output({ executionId: running.id, cursor: page.nextCursor ?? '' })).toThrow(/another execution/);
});

test('what the agent must do without stands at the head of its answer', () => {
  const { runtime, events } = scriptedRuntime();
  const context = agentContext({ inputWarnings: ['No a.txt.'], resourceWarnings: ['No plug-in.'] });
  const { id, outputPreview } = runtime.start(request({ context }));
  expect(outputPreview).toBe('No a.txt.\nNo plug-in.\n\n');
  expect(events).toEqual([{ type: 'text', executionId: id, delta: outputPreview }]);
});

test('a prompt cache is kept warm no longer than the execution is remembered that pays for it', async () => {
  const { runtime, workers } = scriptedRuntime();
  const { id } = runtime.start(request());
  await settle();
  const [first] = workers;
  first?.say({ type: 'completed' });
  const state = { ...warmCache, executionId: id };
  await settle();
  first?.say({ type: 'cache_status', executionId: id, state });
  expect(runtime.cacheStatus('writer')).toEqual(state);
  expect(runtime.analysis(id)?.events).toMatchObject([{ label: 'Prompt cache warming', at: state.observedAt }]);
  for (let index = 0; index < 20; index++) {
    runtime.start(request({ target: { id: `${index}`, name: 'Other', kind: 'ask' } }));
  }
  expect(first?.heard.at(-1)).toEqual({ type: 'cache_stop' });
  expect(runtime.cacheStatus('writer')).toBeNull();
});
