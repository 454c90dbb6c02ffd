import { expect, test, vi } from 'vitest';
import type { MatrixRow } from '../../../contracts/improvement/evaluations.js';
import { FakeHost, fakeAgent, refusal } from '../../shared/bridge.fixture.js';
import { AgentTest } from './agent-test.js';

const summary = {
  ...{ id: '00000000-0000-4000-8000-000000000001', agentId: 'dar-idovad', createdAt: '', endedAt: null },
  ...{ status: 'running' as const, completedTrials: 0, plannedTrials: 1, stale: false },
};

async function openTest() {
  const host = new FakeHost();
  host.agents = ['dar-idovad', 'create-agent', 'writer'].map((id) => fakeAgent({ id, name: id, revision: 4 }));
  host.answers['evaluations.plan'] = (plan) =>
    ({ ...plan, fingerprint: 'f'.repeat(64), valid: true, trials: 1 }) as never;
  host.answers['evaluations.start'] = () => summary;
  const view = new AgentTest(host.api);
  await view.open('low');
  const asked = vi.spyOn(host.api, 'invoke');
  const keys = () => asked.mock.calls.flatMap(([operation, , key]) => (operation === 'evaluations.start' ? [key] : []));
  return { host, view, keys };
}

test('each agent gets the task that fits it, and a choice drops what was seen of others', async () => {
  const { host, view } = await openTest();
  expect(view.state).toMatchObject({ agentId: 'dar-idovad', caseId: 'state-change', tier: 'low' });
  await view.preview();
  for (const [agentId, caseId] of [
    ['create-agent', 'agent-creation'],
    ['writer', 'file-summary'],
  ] as const) {
    view.choose({ agentId });
    expect(view.state).toMatchObject({ agentId, caseId, plan: undefined });
    await view.preview();
    const planned = { agentId, expectedRevision: 4, caseIds: [caseId], tiers: ['low'], repetitions: 1 };
    expect(host.requests.at(-1)?.input).toEqual(planned);
  }
});

test('what comes too late for a skipped test is not shown', async () => {
  const { view } = await openTest();
  const planned = view.preview();
  view.skip();
  await planned;
  await view.open();
  expect(view.state).toMatchObject({ agents: expect.any(Array), plan: undefined });
});

test('a start whose answer was lost is the same test; the next one after its end is another', async () => {
  const { host, view, keys } = await openTest();
  await view.preview();
  const { 'evaluations.start': answer } = host.answers;
  host.answers['evaluations.start'] = () => refusal('INTERNAL_ERROR', 'evaluations.start');
  await view.start();
  expect(view.state).toMatchObject({ run: undefined, error: expect.any(String) });
  host.answers['evaluations.start'] = answer;
  await Promise.all([view.start(), view.start()]);
  expect(new Set(keys()).size).toBe(1);
  expect(keys()).toHaveLength(2);

  host.answers['evaluations.status'] = () => ({ ...summary, status: 'cancelled' });
  host.answers['evaluations.result'] = () => ({ ...summary, content: '{"matrix":[]}', nextOffset: null }) as never;
  const stop = view.watch(summary.id);
  await vi.waitFor(() => expect(view.state.run?.status).toBe('cancelled'));
  stop();
  host.answers['evaluations.start'] = () => refusal('INTERNAL_ERROR', 'evaluations.start');
  await view.start();
  await view.start();
  expect(new Set(keys()).size).toBe(2);
  expect(keys().at(-1)).toBe(keys().at(-2));
});

test('the latest result is read whole, or says why it is not', async () => {
  const { host, view } = await openTest();
  host.answers['evaluations.history'] = () => ({ reports: [], nextOffset: null, complete: true });
  await view.showLatest();
  expect(view.state.error).toBe('No retained tests for this Agent.');

  const row = { caseId: 'state-change', tier: 'low', attempts: 1, passed: 1 } as MatrixRow;
  const text = JSON.stringify({ matrix: [row] });
  host.answers['evaluations.history'] = () => ({ reports: [summary], nextOffset: null, complete: true });
  host.answers['evaluations.status'] = () => ({ ...summary, status: 'completed', completedTrials: 1 });
  host.answers['evaluations.result'] = ({ offset = 0, expectedHash }) => {
    expect(expectedHash).toBe(offset === 0 ? undefined : 'hash');
    const end = offset + 20;
    const complete = end >= text.length;
    return {
      id: summary.id,
      content: text.slice(offset, end),
      nextOffset: complete ? null : end,
      complete,
      hash: 'hash',
    };
  };
  await view.showLatest();
  expect(view.state).toMatchObject({ run: { status: 'completed' }, rows: [row], error: '' });

  host.answers['evaluations.result'] = () => refusal('AGENT_CONFLICT', 'evaluations.result', 'Report changed.');
  await view.showLatest();
  expect(view.state).toMatchObject({ rows: [row], error: expect.stringContaining('Report changed.') });
});
