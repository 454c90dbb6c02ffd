import { expect, test } from 'vitest';
import { pagesOf } from './use-pages.js';

test('pages stay as they are when messages are added at either end', () => {
  const messages = Array.from({ length: 60 }, (_, index) => index);
  const show = (pages: ReturnType<typeof pagesOf<number>>) =>
    pages.map(({ number, messages: own }) => `${number}: ${own[0]}-${own.at(-1)}`);
  const [, ...rest] = show(pagesOf(messages, 40, -9));
  expect(rest).toEqual(['-2: 8-23', '-1: 24-39', '0: 40-55', '1: 56-59']);
  expect(show(pagesOf(messages, 40, -1))).toEqual(rest.slice(1));
  expect(show(pagesOf([-2, -1, ...messages, 60], 42, -2))).toEqual([...rest.slice(0, 3), '1: 56-60']);
  expect(show(pagesOf(messages.slice(0, 3), 0, -1))).toEqual(['0: 0-2']);
});
