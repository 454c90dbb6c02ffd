import { expect, test } from 'vitest';
import { accountId } from '../accounts/accounts.fixture.js';
import { HeldResults } from './held-results.js';

test('only results that somebody may still want to read on stand in the way of more', () => {
  const results = new HeldResults(() => 0);
  let count = 0;
  const hold = (rows: number) =>
    results.hold({
      ...{ owner: 'local', revision: 1 },
      page: {
        ...{ connectionId: accountId(1), queryId: accountId(++count), columns: [], truncated: false, elapsedMs: 1 },
        rows: Array(rows).fill(['x'.repeat(5_000)]),
        ...{ returnedRowCount: rows, fetchedAt: '', expiresAt: new Date(1).toISOString(), nextCursor: null },
      },
    });
  for (let asked = 0; asked < 50; asked++) hold(1);
  const unread = Array.from({ length: 32 }, () => hold(2));
  expect(() => hold(1)).toThrow('read-capacity');
  const [first] = unread;
  results.read(accountId(1), 'local', first?.nextCursor ?? '', () => {});
  hold(1);
});
