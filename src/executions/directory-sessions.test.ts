import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AgentContext } from '../contracts/agents/agent-context.js';
import { sessionCompatibilityKey } from '../formats/session-key.js';
import type { ExecutionRequest } from './execution.js';
import { agentContext, request, scriptedRuntime } from './scripted-worker.fixture.js';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());
const chosen = '11111111-1111-4111-8111-111111111111';

/** Runs one execution after the other and tells of each its session and the number of its worker. */
function conversation() {
  const scripted = scriptedRuntime();
  const turn = async (context: Partial<AgentContext> = {}, changes: Partial<ExecutionRequest> = {}) => {
    const { sessionId } = scripted.runtime.start(request({ context: agentContext(context), ...changes }));
    await vi.advanceTimersByTimeAsync(0);
    scripted.worker().say({ type: 'completed' });
    await vi.advanceTimersByTimeAsync(0);
    return { session: sessionId, worker: scripted.workers.length };
  };
  return { ...scripted, turn };
}

test('turns share session and worker until the tools, the folder or the task ask for new ones', async () => {
  const { turn } = conversation();
  const first = await turn();
  expect(await turn()).toEqual(first);
  const run = await turn({ new: true }, { intent: 'activation' });
  expect(run).toEqual({ session: expect.not.stringMatching(first.session ?? ''), worker: 1 });
  const withTools = await turn({ codemode: true });
  expect(withTools).toEqual({ session: expect.not.stringMatching(run.session ?? ''), worker: 2 });
  expect((await turn({ codemode: true, cwd: '/workspace/agents/moved' })).worker).toBe(3);
});

test('a session that was chosen is kept, and refused when it belongs to other tools', async () => {
  const { turn, runtime } = conversation();
  const selection = (context: Partial<AgentContext>) => ({
    ...context,
    selectedSessionId: chosen,
    sessionCompatibilityKey: sessionCompatibilityKey({}),
  });
  expect((await turn(selection({}))).session).toBe(chosen);
  await expect(turn(selection({ codemode: true }))).rejects.toThrow(/was not admitted for these/);
  expect(runtime.isBusy()).toBe(false);
});

test('who expects another session is refused before anything begins', async () => {
  const { turn, runtime } = conversation();
  const { session } = await turn({}, { expectedSessionId: null });
  await expect(turn({}, { expectedSessionId: null })).rejects.toThrow(/The current session changed/);
  expect((await turn({}, { expectedSessionId: session })).session).toBe(session);
  expect((await turn({}, { expectedSessionId: null, intent: 'activation' })).session).toBe(session);
  const renewed = runtime.newSession('writer', '/workspace/agents/writer');
  expect(renewed.sessionId).not.toBe(session);
  expect(await turn()).toEqual({ session: renewed.sessionId, worker: 2 });
});

test('new credentials replace a worker before its next run, never under one', async () => {
  const { runtime, workers, worker, turn } = conversation();
  await turn();
  runtime.start(request());
  await vi.advanceTimersByTimeAsync(0);
  runtime.refreshCredentials();
  expect([worker().isKilled, worker().heard.at(-1)?.type]).toEqual([false, 'cache_stop']);
  expect(() => runtime.newSession('writer', '/workspace/agents/writer')).toThrow(/Active execution/);
  expect(() => runtime.removeTarget('writer')).toThrow(expect.objectContaining({ code: 'EXECUTION_BUSY' }));
  worker().say({ type: 'completed' });
  await vi.advanceTimersByTimeAsync(0);
  expect((await turn()).worker).toBe(2);
  expect(workers[0]?.isKilled).toBe(true);

  worker().isDeaf = true;
  runtime.stopCacheWarming();
  expect(worker().isKilled).toBe(true);
});
