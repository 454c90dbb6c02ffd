import { expect, test } from 'vitest';
import { Held } from './held.js';

test('equal places keep their cursor, and the oldest end first', () => {
  const held = new Held<{ query: string; index: number }>({ count: 2 });
  const first = held.hold({ query: 'a', index: 20 });
  expect(held.hold({ query: 'a', index: 20 })).toBe(first);
  const second = held.hold({ query: 'b', index: 20 });
  const third = held.hold({ query: 'a', index: 40 });
  expect([first, second, third].map((cursor) => held.find(cursor)?.index)).toEqual([undefined, 20, 40]);
  held.forget((place) => place.query === 'b');
  expect([second, third].map((cursor) => held.find(cursor)?.index)).toEqual([undefined, 40]);
});

test('cursors that hold too much in all end, but never those of the latest reading', () => {
  const contentOf = ({ rows }: { rows: number[] }) => ({ content: rows, bytes: rows.length });
  const held = new Held<{ rows: number[]; index: number }>({ maxBytes: 5, contentOf });
  const [first, second, third] = [Array(2).fill(1), Array(3).fill(1), Array(6).fill(1)];
  const cursors = [first, second, second].map((rows, index) => held.hold({ rows, index }));
  const left = () => cursors.filter((cursor) => held.find(cursor)).length;
  expect(left()).toBe(3);
  cursors.push(held.hold({ rows: third, index: 0 }), held.hold({ rows: third, index: 1 }));
  expect(left()).toBe(2);
});
