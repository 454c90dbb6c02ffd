import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { defaultCacheSettings } from '../../contracts/models/cache.js';
import { AgentRuntime } from '../agent-runtime.js';
import { request } from '../scripted-worker.fixture.js';
import { createPiWorkerFork, type WorkerForkOptions } from './worker-fork.js';
import type { WorkerHandle } from './worker-handle.js';

let folder: string;
const started: WorkerHandle[] = [];
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'worker-'));
  await writeFile(join(folder, 'worker.mjs'), program);
});
afterEach(async () => {
  for (const worker of started.splice(0)) worker.kill();
  await rm(folder, { recursive: true });
});

/** Does what the prompt says. */
const program = `
  const say = (message) => process.send(message);
  let handedOver;
  process.on('message', ({ type, executionId, prompt, keys }) => {
    if (type === 'credentials') handedOver = keys;
    if (type === 'abort') say({ type: 'cancelled', executionId });
    if (type !== 'start') return;
    if (prompt === 'environment') say({ environment: { ...process.env }, keys: handedOver });
    if (prompt === 'last words') say({ type: 'completed', executionId }, () => process.exit());
    if (prompt === 'leave') setTimeout(() => process.disconnect());
    if (prompt === 'hang') say({ type: 'text', executionId, delta: String(process.pid) });
  });
  process.on('disconnect', () => setInterval(() => {}, 1000)); // a worker that does not end by itself
  say({ type: 'ready' });
`;

const fork = (options: Partial<WorkerForkOptions> = {}) => {
  const start = createPiWorkerFork({
    entry: join(folder, 'worker.mjs'),
    agentDir: '/pi/agent',
    workspace: '/pi/workspace',
    credentials: {},
    ...options,
  });
  return () => {
    const worker = start();
    started.push(worker);
    return worker;
  };
};
async function surroundingsOf(worker: WorkerHandle): Promise<unknown> {
  const surroundings = new Promise((resolve) => {
    worker.onEvent((message) => {
      if ((message as { type?: string }).type !== 'ready') resolve(message);
    });
  });
  worker.send({
    type: 'start',
    executionId: '11111111-1111-4111-8111-111111111111',
    intent: 'conversation',
    cache: defaultCacheSettings,
    target: request().target,
    profile: request().profile,
    prompt: 'environment',
  });
  return surroundings;
}

test('a worker sees nothing of the host but what is listed, and is told the keys of the moment', async () => {
  const credentials: Record<string, string> = {};
  const begin = fork({
    credentials,
    runtimeVersion: '1.5.0',
    authPath: '/auth.json',
    env: { PATH: '/usr/bin', LANG: '', HOME: '/home/me', RURAVO_DATA_DIR: '/secret', OPENAI_API_KEY: 'of-the-host' },
  });
  const environment = {
    RURAVO_PI_AGENT_DIR: '/pi/agent',
    PI_CODING_AGENT_DIR: '/pi/agent',
    RURAVO_PI_WORKSPACE: '/pi/workspace',
    RURAVO_PI_RUNTIME_VERSION: '1.5.0',
    RURAVO_PI_AUTH_PATH: '/auth.json',
    PATH: '/usr/bin',
    HOME: '/home/me',
  };
  expect(await surroundingsOf(begin())).toEqual({ environment, keys: {} });
  credentials.OPENAI_API_KEY = 'saved-since';
  expect(await surroundingsOf(begin())).toEqual({ environment, keys: { OPENAI_API_KEY: 'saved-since' } });
});

test('the last words of a worker are heard before its end', async () => {
  const runtime = new AgentRuntime({ fork: fork() });
  expect((await runtime.run(request({ prompt: 'last words' }))).outcome.status).toBe('succeeded');
});

test('a worker that turns away from the host is ended', async () => {
  const runtime = new AgentRuntime({ fork: fork() });
  const { outcome } = await runtime.run(request({ prompt: 'leave' }));
  expect(outcome.failure?.code).toBe('RUNTIME_UNAVAILABLE');
});

test('a stopped process is killed when its execution is cancelled, and the next one gets another', async () => {
  let pid = 0;
  const runtime = new AgentRuntime({
    fork: fork(),
    publish: (event) => {
      if (event.type === 'text') pid = Number(event.delta);
    },
  });
  const { id } = runtime.start(request({ prompt: 'hang' }));
  await vi.waitFor(() => expect(pid).toBeGreaterThan(0), 5_000);
  process.kill(pid, 'SIGSTOP');
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const cancelled = runtime.cancel(id);
  await vi.advanceTimersByTimeAsync(5_000);
  vi.useRealTimers();
  expect((await cancelled).status).toBe('cancelled');
  await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow(), 5_000);
  expect((await runtime.run(request({ prompt: 'last words' }))).outcome.status).toBe('succeeded');
});
