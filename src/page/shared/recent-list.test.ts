import { beforeEach, expect, test, vi } from 'vitest';
import { RecentList, type RecentPage, recentItems } from './recent-list.js';

beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

const items = Array.from({ length: 12 }, (_, n) => ({ id: `${n}`, title: `Report ${n}` }));

test('items at hand are found in any width and case, five at a time', async () => {
  const load = recentItems([...items, { id: 'x', title: 'Ｎｅｔｗｏｒｋ', preview: 'Uplink' }]);
  const find = async (query: string, offset = 0) => {
    const page = await load(query, offset, new AbortController().signal);
    return [page.items.length, page.nextOffset];
  };
  expect(await find('ＲＥＰＯＲＴ')).toEqual([5, 5]);
  expect(await find('report', 10)).toEqual([2, null]);
  expect(await find('network uplink')).toEqual([1, null]);
  expect(await find(' ', 10)).toEqual([3, null]);
});

test('typing asks once, and what was asked before is forgotten', async () => {
  const answers: ((page: RecentPage) => void)[] = [];
  const load = vi.fn(() => new Promise<RecentPage>((resolve) => answers.push(resolve)));
  const list = new RecentList(load);
  list.open();
  for (const query of ['u', 'up', 'upl']) list.search(query);
  await vi.advanceTimersByTimeAsync(149);
  expect(load).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(load).toHaveBeenLastCalledWith('upl', 0, expect.any(AbortSignal));
  answers[0]?.({ items, nextOffset: null });
  await vi.advanceTimersByTimeAsync(0);
  expect(list.state).toMatchObject({ items: [], isLoading: true });
  answers[1]?.({ items: items.slice(0, 5), nextOffset: 5 });
  await vi.advanceTimersByTimeAsync(0);
  expect(list.state).toMatchObject({ isLoading: false, nextOffset: 5 });

  list.load = () => Promise.reject(new Error('No connection.'));
  list.more();
  await vi.advanceTimersByTimeAsync(150);
  expect(list.state).toMatchObject({ error: 'No connection.', items: items.slice(0, 5) });
});
