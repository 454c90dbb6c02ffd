/*
 * Checks where line breaks are added around an inserted prompt; the bar in each expected text
 * marks where the caret ends up.
 */
import { expect, test } from 'vitest';
import { insertLine } from './edit-draft.js';

test.each([
  ['', 0, 0, 'New|'],
  ['before after', 6, 6, 'before\nNew| after'],
  ['beforeafter', 6, 6, 'before\nNew|\nafter'],
  ['before\nold\nafter', 7, 10, 'before\nNew|\nafter'],
])('an example put into %j stands in lines of its own', (text, start, end, expected) => {
  const { text: changed, caret } = insertLine(text, start, end, 'New');
  expect(`${changed.slice(0, caret)}|${changed.slice(caret)}`).toBe(expected);
});
