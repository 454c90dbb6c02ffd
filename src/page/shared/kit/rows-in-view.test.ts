import { expect, test } from 'vitest';
import { drawRows, spanOf } from './rows-in-view.js';

const heights = [30, 50, 30, 30, 30, 30, 30, 30];

test.each([
  ['from the top', 0, 100, { from: 0, to: 3 }],
  ['in between, with rows cut on both sides', 40, 140, { from: 1, to: 4 }],
  ['whole rows alone when it ends at their borders', 80, 140, { from: 2, to: 4 }],
  ['past the end', 250, 900, { from: 7, to: 8 }],
  ['nothing when all rows are out of view', 900, 1_000, { from: 8, to: 0 }],
])('a stretch shows rows %s', (_, top, bottom, span) => {
  expect(spanOf(heights, top, bottom)).toEqual(span);
});

test('what is not drawn leaves its room, and the keyboard finds a row everywhere', () => {
  expect(drawRows(heights, { from: 6, to: 7 }, 3)).toEqual([
    { index: 0, room: 0 },
    { index: 2, room: 50 },
    { index: 3, room: 0 },
    { index: 4, room: 0 },
    { index: 6, room: 30 },
    { index: 7, room: 0 },
  ]);
  expect(drawRows([], { from: 0, to: 40 }, -1)).toEqual([]);
});
