import { beforeEach, expect, test } from 'vitest';
import { FakeHost, refusal } from '../../shared/bridge.fixture.js';
import type { GuideView } from './guide-state.js';
import { OpenGuide } from './open-guide.js';

const resumedAt = '2026-05-14T08:00:00.000Z';
const setup = { id: 'guide', agentId: 'writer', connectionId: 'account', capabilities: ['connector.read'], resumedAt };
const stages = Array.from({ length: 7 }, () => ({ state: 'complete' }));
const view = (revision: number) =>
  ({ setup: { ...setup, revision, state: 'active' }, stages, blocker: null }) as unknown as GuideView;

let host: FakeHost;
let guide: OpenGuide;
beforeEach(async () => {
  host = new FakeHost();
  host.answers['connections.setup.inspect'] = () => view(1);
  guide = new OpenGuide(host.api, 'guide');
  const stop = guide.start();
  await expect.poll(() => guide.state.guide).toBeDefined();
  return stop;
});

test('only work that went well since the last start can prove something', async () => {
  const run = (id: string, status: string, startedAt: string) => ({ id, status, startedAt });
  const executions = [
    run('failed', 'failed', '2026-05-14T09:00:00.000Z'),
    run('good', 'succeeded', '2026-05-14T08:30:00.000Z'),
    run('at once', 'succeeded', resumedAt),
    run('before', 'succeeded', '2026-05-14T07:59:59.999Z'),
  ];
  host.answers['execution.list'] = () => ({ executions, nextOffset: 5, complete: false, incomplete: 0 }) as never;
  await guide.findTrials();
  expect(guide.state.trials.map(({ id }) => id)).toEqual(['good', 'at once']);
  expect(host.count('execution.list')).toBe(1);
});

test('a result is seen before it counts, and every decision is about what is shown', async () => {
  host.answers['execution.status'] = () => ({ outputPreview: '' }) as never;
  host.answers['connections.setup.update'] = ({ expectedRevision }) =>
    expectedRevision === 1 ? view(2) : refusal('CONNECTION_CONFLICT', 'connections.setup.update');
  guide.choose('good');
  await guide.review();
  expect(guide.state.preview).toContain('No answer preview.');
  await guide.confirm();
  const decision = { id: 'guide', expectedRevision: 1, action: 'confirm-result', executionId: 'good' };
  expect(host.requests.at(-1)).toEqual({ operation: 'connections.setup.update', input: decision });
  await guide.decide({ action: 'finish' });
  expect(guide.state).toMatchObject({ error: expect.stringContaining('changed'), guide: { view: view(2) } });
  guide.choose('at once');
  expect(guide.state.preview).toBe('');
});
