import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { z } from 'zod';
import type { AgentStateEvent } from '../../contracts/agents/agent-state-event.js';
import { runningAgent } from '../../contracts/call.fixture.js';
import type { OperationId } from '../../contracts/catalogue.js';
import type { Envelope } from '../../contracts/failure.js';
import { type Operation, Refusal } from '../../contracts/operation.js';
import { createRegistry } from '../../contracts/registry.js';
import type { AgentEventSources } from './agent-events.js';
import { createInvoke, type Invoke } from './invoke.js';

const operation = {
  summary: '',
  mutation: true,
  agents: 'allowed',
  shows: 'nothing',
  changes: 'own',
  input: z.unknown(),
  reply: z.object({ text: z.string().optional() }),
  errors: [],
  examples: [],
} as const satisfies Operation;
const replaced = { ...operation, tells: 'changed', replacesAgent: true } as const;
const registry = createRegistry([
  {
    'execution.start': { ...operation, repeat: 'replayed', tells: 'session' },
    'provider.check': { ...operation, repeat: 'replayed' },
    'vopra.cli.run': { ...operation, repeat: 'replayed', needsKey: 'Supply a new key.' },
    'settings.update': operation,
    'agents.create': { ...operation, repeat: 'receipted', tells: 'changed' },
    'agents.organize': { ...operation, tells: 'changed' },
    'agents.delete': { ...operation, tells: 'deleted' },
    'agents.connections.approve': { ...operation, tells: 'session' },
    'agents.improvements.apply': replaced,
    'agents.improvements.evolve': replaced,
  },
]);

let errors: ReturnType<typeof vi.spyOn>;
beforeEach(() => {
  errors = vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => errors.mockRestore());

/** The way in, with one service behind it that answers everything with `answer`. */
function around(answer: (input: unknown) => unknown, sources: Partial<AgentEventSources> = {}) {
  let calls = 0;
  const dispatch = async (_: OperationId, input: unknown) => {
    calls++;
    return answer(input);
  };
  const invoke = createInvoke({
    registry,
    dispatch,
    workspaceDirectory: () => '/lab',
    publishAgentState: () => {},
    agents: { list: async () => [] },
    sessions: { current: async () => null, invalidate: async () => {} },
    ...sources,
  });
  const ask = async (id: OperationId, input?: unknown, idempotencyKey?: string): Promise<Envelope> =>
    (await invoke({ operation: id, input, idempotencyKey })).envelope;
  return { invoke, ask, calls: () => calls };
}
const failure = (code: string, detail = '', fields: string[] = []) => ({
  ok: false,
  error: expect.objectContaining({ code, message: expect.stringContaining(detail), invalidParameters: fields }),
});

it.each([
  [[], ['']],
  [{ operation: 'settings.get', inputs: {} }, ['']],
  [{ operation: 'settings.get ' }, ['operation']],
  [{ operation: 'settings.get', idempotencyKey: 'a.b' }, ['idempotencyKey']],
])('refuses what is no request: %j', async (request, fields) => {
  const { invoke, calls } = around(() => ({}));
  const { envelope } = await invoke(request);
  expect(envelope).toEqual(failure('INVALID_REQUEST', '', fields));
  expect(envelope).toMatchObject({ error: { operation: 'request' } });
  expect(calls()).toBe(0);
});

it('refuses a keyed request that is nested too deeply to be compared', async () => {
  const { ask, calls } = around(() => ({}));
  const input = JSON.parse(`${'['.repeat(16_000)}${']'.repeat(16_000)}`);
  expect(await ask('provider.check', input, 'key-1')).toEqual(
    failure('INVALID_REQUEST', 'nested too deeply', ['input']),
  );
  expect(calls()).toBe(0);
});

it('gives repeats of a keyed request the first reply, also while it is still being made', async () => {
  const { invoke, calls } = around(async () => {
    await new Promise((resolve) => setTimeout(resolve, 5));
    throw new Refusal('EXECUTION_BUSY');
  });
  const request = (input: object) => ({ operation: 'execution.start', idempotencyKey: 'k', input });
  const [first, second] = await Promise.all([
    invoke(request({ prompt: 'x', target: { id: 'a', kind: 'ask' } })),
    invoke(request({ target: { kind: 'ask', id: 'a' }, prompt: 'x' })),
  ]);
  expect(second).toBe(first);
  expect(await invoke(request({ prompt: 'x', target: { id: 'a', kind: 'ask' } }))).toBe(first);
  expect(calls()).toBe(1);

  const other = await invoke({ operation: 'provider.check', idempotencyKey: 'k' });
  expect(other.envelope).toEqual(
    failure('INVALID_REQUEST', 'This key was already used with a different request.', ['idempotencyKey']),
  );
});

it('gives an agent no reply that another run got with the same key', async () => {
  const { invoke, calls } = around(() => ({}));
  for (const executionId of ['run-1', 'run-1', 'run-2', undefined]) {
    const request = { operation: 'vopra.cli.run', input: {}, idempotencyKey: 'device-read-1' };
    await invoke(request, undefined, executionId === undefined ? undefined : runningAgent({ executionId }));
  }
  expect(calls()).toBe(3);
});

it('starts no work for the 257th key, and still repeats the others', async () => {
  const { ask, calls } = around(() => ({}));
  for (let key = 0; key < 256; key++) await ask('execution.start', {}, `k${key}`);
  expect(await ask('execution.start', {}, 'k256')).toEqual(
    failure('INVALID_REQUEST', 'This app lifetime has reached its 256-key limit. No work was started.', [
      'idempotencyKey',
    ]),
  );
  expect(await ask('execution.start', {}, 'k0')).toMatchObject({ ok: true });
  expect(calls()).toBe(256);
});

it('forgets the keys of a run when it ends', async () => {
  const { invoke, calls } = around(() => ({}));
  const fill = async (ended: Promise<void>) => {
    for (let key = 0; key < 300; key++) {
      const request = { operation: 'vopra.cli.run', input: {}, idempotencyKey: `k${key}` };
      await invoke(request, undefined, runningAgent({ ended }));
    }
  };
  let end = () => {};
  await fill(new Promise((resolve) => (end = resolve)));
  expect(calls()).toBe(256);
  end();
  await fill(new Promise(() => {}));
  expect(calls()).toBe(512);
});

it('refuses a key where it has no effect, and its absence where it is needed', async () => {
  const { ask, calls } = around(() => ({}));
  expect(await ask('settings.update', {}, 'k')).toEqual(
    failure('INVALID_REQUEST', 'Only for execution.start, agents.create, provider.check, vopra.cli.run', [
      'idempotencyKey',
    ]),
  );
  expect(await ask('vopra.cli.run')).toEqual(failure('INVALID_REQUEST', 'Supply a new key.', ['idempotencyKey']));
  expect(calls()).toBe(0);
  await ask('agents.create', {}, 'k');
  await ask('agents.create', {}, 'k');
  expect(calls()).toBe(2);
});

it('hands on what the service answered, unless it breaks the contract or the size', async () => {
  const { ask } = around((input) => input);
  const overhead = '{"ok":true,"data":{"text":""}}'.length;
  const text = 'ü'.repeat((32_768 - overhead) / 2);
  expect(await ask('settings.update', { text })).toEqual({ ok: true, data: { text } });
  expect(await ask('settings.update', { text: `${text}.` })).toEqual(
    failure('INTERNAL_ERROR', 'Response exceeded the documented byte limit.'),
  );
  expect(await ask('settings.update', { text: 'x', more: 1 })).toEqual({ ok: true, data: { text: 'x', more: 1 } });
  expect(await ask('settings.update', { text: 1 })).toEqual(failure('INTERNAL_ERROR'));
});

it('tells callers of refusals, and only the operator of everything else', async () => {
  const failing = (error: unknown): Invoke =>
    around(() => {
      throw error;
    }).invoke;
  const refusal = new Refusal('AGENT_CONFLICT', 'Reload.', ['revision'], { partialState: 'unknown' });
  expect((await failing(refusal)({ operation: 'settings.update' })).envelope).toMatchObject({
    error: { code: 'AGENT_CONFLICT', invalidParameters: ['revision'], partialState: 'unknown' },
  });
  expect(errors).not.toHaveBeenCalled();

  const { text } = await failing(new Error('password: 1234'))({ operation: 'settings.update' });
  expect(text).toContain('INTERNAL_ERROR');
  expect(text).not.toContain('1234');
  expect(errors).toHaveBeenCalledOnce();
});

/** All that windows are told after a success of `id`. */
async function eventsOf(id: OperationId, input: unknown, data: unknown, sources: Partial<AgentEventSources> = {}) {
  const events: AgentStateEvent[] = [];
  const { ask } = around(() => data, { publishAgentState: (event) => events.push(event), ...sources });
  return { envelope: await ask(id, input), events };
}
const sessions = { current: async () => 's1', invalidate: vi.fn(async () => {}) };

it.each([
  ['execution.start', {}, { target: { id: 'a' }, id: 'x' }, { agentId: 'a', kind: 'session', sessionId: 's1' }],
  ['agents.connections.approve', { agentId: 'a' }, { agentId: 'b' }, { agentId: 'a', kind: 'session' }],
  ['agents.delete', { agentId: 'a' }, {}, { agentId: 'a', kind: 'deleted' }],
  ['agents.create', {}, { id: 'a' }, { agentId: 'a', kind: 'changed' }],
  ['agents.organize', {}, { agentIds: ['b'] }, { agentId: 'first', kind: 'changed' }],
] as const)('tells the windows of %s', async (id, input, data, event) => {
  const agents = { list: async () => [{ id: 'first' }, { id: 'second' }] };
  const { events } = await eventsOf(id, input, data, { agents, sessions });
  expect(events).toEqual([{ workspaceDirectory: '/lab', ...event }]);
});

it('tells the windows nothing of a reply that did not go out', async () => {
  const { envelope, events } = await eventsOf('agents.delete', { agentId: 'a' }, { text: 'x'.repeat(32_768) });
  expect(envelope).toEqual(failure('INTERNAL_ERROR'));
  expect(events).toEqual([]);
});

it('resets the conversation of an agent that was replaced, and only of such', async () => {
  await eventsOf('agents.improvements.evolve', { agentId: 'a' }, { applied: null }, { sessions });
  expect(sessions.invalidate).not.toHaveBeenCalled();
  await eventsOf('agents.improvements.evolve', { agentId: 'a' }, { applied: { id: 'b' } }, { sessions });
  expect(sessions.invalidate).toHaveBeenCalledExactlyOnceWith('a');
});

it('reports an applied change as the success that it was when the reset behind it fails', async () => {
  const busy = { ...sessions, invalidate: () => Promise.reject(new Refusal('AGENT_CONFLICT')) };
  const { envelope, events } = await eventsOf('agents.improvements.apply', { agentId: 'a' }, {}, { sessions: busy });
  expect(envelope).toEqual({ ok: true, data: {} });
  expect(events).toEqual([{ workspaceDirectory: '/lab', agentId: 'a', kind: 'changed' }]);
  expect(errors).toHaveBeenCalledOnce();
});
