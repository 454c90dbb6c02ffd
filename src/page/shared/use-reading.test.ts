import { expect, test } from 'vitest';
import { nextView } from './use-reading.js';

const read = <Data>(value: Data) => ({ status: 'fulfilled', value }) as const;
const failed = { status: 'rejected', reason: new Error('Not now.') } as const;

test('a view keeps its data through failures, and its object when nothing has changed', () => {
  const first = nextView({ key: 'a', data: undefined, error: '' }, 'a', read({ n: 1 }));
  expect(nextView(first, 'a', read({ n: 1 }))).toBe(first);
  const lost = nextView(first, 'a', failed);
  expect(lost).toEqual({ key: 'a', data: { n: 1 }, error: 'Not now.' });
  expect(nextView(lost, 'a', failed)).toBe(lost);
  const back = nextView(lost, 'a', read({ n: 1 }));
  expect(back).toEqual(first);
  expect(back.data).toBe(first.data);
  expect(nextView(first, 'b', failed).data).toBeUndefined(); // of something else
});
