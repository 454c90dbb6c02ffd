import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../../tests/kit/browser.js';
import type { EvaluationSummary, MatrixRow } from '../../../contracts/improvement/evaluations.js';
import { FakeHost, fakeAgent } from '../../shared/bridge.fixture.js';

test('a test is followed to its end, and no further', async () => {
  const host = new FakeHost();
  host.agents = [fakeAgent({ id: 'dar-idovad', name: 'Ask' })];
  let run: EvaluationSummary = {
    ...{ id: '00000000-0000-4000-8000-000000000001', agentId: 'dar-idovad', createdAt: '', endedAt: null },
    ...{ status: 'running', completedTrials: 0, plannedTrials: 1, stale: false },
  };
  const row = { caseId: 'state-change', tier: 'medium', attempts: 1, passed: 1, failed: 0, blockedOrIncomplete: 0 };
  const matrix = [{ ...row, durationMs: 900, cost: null, recommendation: 'It can do this.' }] as MatrixRow[];
  const page = { id: run.id, content: JSON.stringify({ matrix }), nextOffset: null, complete: true, hash: '' };
  host.answers['evaluations.plan'] = (plan) => ({ ...plan, fingerprint: '', valid: true, trials: 1 }) as never;
  host.answers['evaluations.start'] = () => run;
  host.answers['evaluations.status'] = () => run;
  host.answers['evaluations.result'] = () => page as never;

  const window = await openPage({ host });
  await window.getByRole('tab', { name: 'Configuration' }).click();
  await window.getByRole('navigation', { name: 'Settings categories' }).getByText('Advanced').click();
  const card = window.getByRole('region', { name: 'Agent capability test' });
  await card.getByRole('button', { name: 'Review optional test' }).press('Enter');
  const agent = card.getByLabel('Evaluation Agent');
  await agent.waitFor();
  await window.keyboard.press('Tab'); // the button is gone, and the keyboard goes on from its place
  await agent.and(window.locator(':focus')).waitFor();
  await card.getByRole('button', { name: 'Preview test' }).click();
  await card.getByRole('button', { name: 'Run test with provider usage' }).click();
  await card.getByRole('button', { name: 'Cancel test' }).waitFor();
  await photograph(window, host, 'evaluation-running');
  run = { ...run, status: 'completed', completedTrials: 1 };
  await card.getByText('1/1 passed, 0 failed, 0 blocked/incomplete. 0.9 seconds. Cost: unknown.').waitFor();
  await photograph(window, host, 'evaluation-done');
  const looks = () => host.requests.filter(({ operation }) => operation === 'evaluations.status').length;
  const seen = looks();
  await wait(2_000);
  expect(looks()).toBe(seen);
});
