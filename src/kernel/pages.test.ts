import { expect, test } from 'vitest';
import { listPage, textIdentity, textPage } from './pages.js';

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
