import { expect, test } from 'vitest';
import { sortRows } from './sort.js';

test.each([
  ['texts as people count', ['b', 'Agent 10', 'agent 2', 'a'], false, ['a', 'agent 2', 'Agent 10', 'b']],
  ['numbers, the largest first', [2, 10, -1], true, [10, 2, -1]],
  ['what has no value last, also the other way round', [null, 2, undefined, 1], true, [2, 1, null, undefined]],
])('sorts %s', (_, values, descending, sorted) => {
  expect(sortRows<string | number | null | undefined>(values, (value) => value, descending)).toEqual(sorted);
});

test('rows with equal values keep their order, and the rows given stay as they are', () => {
  const rows = ['b1', 'a1', 'b2', 'a2'];
  expect(sortRows(rows, (row) => row[0], true)).toEqual(['b1', 'b2', 'a1', 'a2']);
  expect(rows).toEqual(['b1', 'a1', 'b2', 'a2']);
});
