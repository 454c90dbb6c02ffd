import { expect, test } from 'vitest';
import type { Envelope } from '../../contracts/failure.js';
import { withinAllowance } from './allowances.js';
import type { Asking } from './asking.js';

test.each([
  ['schedule', 7],
  ['agent', 10],
  ['test', 2],
])('of what belongs to all, one run takes no more than its share: %s', async (takes, share) => {
  const asking = { contract: { takes }, run: {} } as unknown as Asking;
  const ask = (ok: boolean) => withinAllowance(asking, async () => ({ ok }) as Envelope);
  await ask(false); // takes nothing
  const answers = await Promise.allSettled(Array.from({ length: 20 }, () => ask(true)));
  expect(answers.filter(({ status }) => status === 'fulfilled')).toHaveLength(share);
});
