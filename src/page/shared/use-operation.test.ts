import { expect, test, vi } from 'vitest';
import { FakeHost, refusal } from './bridge.fixture.js';
import { nextView, poll } from './use-operation.js';

test('polls never overlap, and end with the view', async () => {
  vi.useFakeTimers();
  const host = new FakeHost();
  const answers: unknown[] = [];
  let open = 0;
  host.answers['desktop.status'] = async () => {
    expect(++open).toBe(1);
    await new Promise((resolve) => setTimeout(resolve, 5_000)); // longer than the interval
    open--;
    return host.desktop;
  };
  const end = poll(host.api, 'desktop.status', {}, 1_000, (answer) => answers.push(answer));
  await vi.advanceTimersByTimeAsync(12_500); // two answers, and the third read is under way
  end();
  await vi.advanceTimersByTimeAsync(20_000);
  vi.useRealTimers();
  expect([answers.length, host.count('desktop.status')]).toEqual([2, 3]);
});

test('a view keeps its data through failures, and its object when nothing has changed', () => {
  const first = nextView({ request: 'a', data: undefined, error: '' }, 'a', { ok: true, data: { n: 1 } });
  expect(nextView(first, 'a', { ok: true, data: { n: 1 } })).toBe(first);
  const failed = nextView(first, 'a', refusal('INTERNAL_ERROR', 'desktop.status'));
  expect(failed).toEqual({ request: 'a', data: { n: 1 }, error: 'The operation could not be completed.' });
  expect(nextView(failed, 'a').error).toContain('Cannot connect');
  const back = nextView(failed, 'a', { ok: true, data: { n: 1 } });
  expect(back).toEqual(first);
  expect(back.data).toBe(first.data);
  expect(nextView(first, 'b').data).toBeUndefined(); // of another request
});
