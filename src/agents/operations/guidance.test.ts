import { expect, test } from 'vitest';
import { openTestHost } from '../../host/host.fixture.js';

test.each([
  ['a line', ' Weekly plan \n', { ok: true, data: { title: 'Weekly plan' } }],
  ['two lines', 'Title:\nWeekly plan', { error: { code: 'EXECUTION_FAILED' } }],
  ['silence', '  ', { error: { code: 'EXECUTION_FAILED' } }],
])('the low model writes %s as a title', async (_, text, expected) => {
  const { ask, started } = await openTestHost();
  const answer = ask('agents.guidance.title', { prompt: 'Plan "my" week' });
  const worker = await started();
  expect(worker.started[0]?.prompt).toMatch(/\n"Plan \\"my\\" week"$/);
  worker.say({ type: 'text', delta: text });
  worker.say({ type: 'completed' });
  expect(await answer).toMatchObject(expected);
});

test('without a key for the low model, the user learns which profile lacks it', async () => {
  const { ask } = await openTestHost({ key: '' });
  const refused = { code: 'PROVIDER_CREDENTIAL_MISSING', invalidParameters: ['provider'] };
  expect(await ask('agents.guidance.title', { prompt: 'Plan' })).toMatchObject({ error: refused });
});
