import { expect, test } from 'vitest';
import { CursorTable, listPage, textIdentity, textPage } from './pages.js';

test('a list page ends before its JSON passes the budget, but never without a row', () => {
  const rows = ['é', 'bb', 'x'.repeat(100), 'd'];
  const page = (offset: number, maxBytes: number) => listPage(rows, { offset, limit: 3, maxBytes }, (row) => row);
  expect(Buffer.byteLength(JSON.stringify(['é', 'bb']))).toBe(11);
  expect(page(0, 11)).toEqual({ items: ['é', 'bb'], nextOffset: 2, complete: false });
  expect(page(0, 10)).toEqual({ items: ['é'], nextOffset: 1, complete: false });
  expect(page(2, 10).items).toHaveLength(1);
  expect(page(3, 10)).toEqual({ items: ['d'], nextOffset: null, complete: true });
  expect(page(9, 10)).toEqual({ items: [], nextOffset: null, complete: true });
});

test('text pages join to the text', () => {
  const text = 'ab😀'.repeat(50);
  let read = '';
  for (let offset: number | null = 0; offset !== null; ) {
    const page = textPage(text, offset, { units: 7 });
    expect(page.content).not.toMatch(/\p{Surrogate}/u);
    read += page.content;
    offset = page.nextOffset;
  }
  expect(read).toBe(text);
  expect(textIdentity(text).totalBytes).toBe(300);
});

test('cursors are kept for equal places, and the oldest end first', () => {
  const table = new CursorTable<{ query: string; index: number }>(2);
  const first = table.issue({ query: 'a', index: 20 });
  expect(table.issue({ query: 'a', index: 20 })).toBe(first);
  const second = table.issue({ query: 'b', index: 20 });
  const third = table.issue({ query: 'a', index: 40 });
  expect([first, second, third].map((cursor) => table.find(cursor)?.index)).toEqual([undefined, 20, 40]);
  table.forget((place) => place.query === 'b');
  expect([second, third].map((cursor) => table.find(cursor)?.index)).toEqual([undefined, 40]);
});

test('cursors that hold too much in all end, but never those of the latest reading', () => {
  const contentOf = ({ rows }: { rows: number[] }) => ({ content: rows, bytes: rows.length });
  const table = new CursorTable<{ rows: number[]; index: number }>(9, { maxBytes: 5, contentOf });
  const [first, second, third] = [Array(2).fill(1), Array(3).fill(1), Array(6).fill(1)];
  const cursors = [first, second, second].map((rows, index) => table.issue({ rows, index }));
  const left = () => cursors.filter((cursor) => table.find(cursor)).length;
  expect(left()).toBe(3);
  cursors.push(table.issue({ rows: third, index: 0 }), table.issue({ rows: third, index: 1 }));
  expect(left()).toBe(2);
});
