import { expect, test } from 'vitest';
import { pagesOf } from './use-pages.js';

test('pages stay as they are when messages are added at either end', () => {
  const messages = Array.from({ length: 30 }, (_, index) => index);
  const show = (pages: ReturnType<typeof pagesOf<number>>) =>
    pages.map(({ number, messages: own }) => `${number}: ${own[0]}-${own.at(-1)}`);
  const [, ...rest] = show(pagesOf(messages, 20, -9));
  expect(rest).toEqual(['-2: 4-11', '-1: 12-19', '0: 20-27', '1: 28-29']);
  expect(show(pagesOf(messages, 20, -1))).toEqual(rest.slice(1));
  expect(show(pagesOf([-2, -1, ...messages, 30], 22, -2))).toEqual([...rest.slice(0, 3), '1: 28-30']);
  expect(show(pagesOf(messages.slice(0, 3), 0, -1))).toEqual(['0: 0-2']);
});
