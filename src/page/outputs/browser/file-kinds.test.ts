import { expect, test } from 'vitest';
import { filterEntries, formatOf, sizeText } from './file-kinds.js';

test.each([
  ['a/b.HTM', 'html'],
  ['notes.markdown', 'md'],
  ['a.b/picture.ICO', 'image'],
  ['report.ui.json', 'other'],
  ['folder', 'other'],
])('%s counts as %s', (path, format) => {
  expect(formatOf(path)).toBe(format);
});

test('the search looks through the whole path, in any letter case', () => {
  const entries = ['agents/x/reports/a.md', 'agents/x/reports/b.png', 'c.md'].map((path) => ({
    path,
    kind: 'file' as const,
  }));
  const found = (query: string, format: Parameters<typeof filterEntries>[1]['format']) =>
    filterEntries(entries, { query, format }).map(({ path }) => path);
  expect(found('REPORTS/', 'all')).toHaveLength(2);
  expect(found('REPORTS/', 'md')).toEqual(['agents/x/reports/a.md']);
});

test.each([
  [null, 'Folder'],
  [1_023, '1023 B'],
  [1_024, '1.0 KB'],
  [1_048_576, '1.0 MB'],
])('%d bytes', (bytes, text) => {
  expect(sizeText(bytes)).toBe(text);
});
