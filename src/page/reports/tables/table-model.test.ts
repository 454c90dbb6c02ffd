import { expect, test } from 'vitest';
import { parsedReport } from '../../../contracts/reports/report.fixture.js';
import type { Cell, Row } from './cell.js';
import { choicesOf, sortedRows, TableModel } from './table-model.js';

/** A table with one row for each list of cells, its rows called after their place. */
function tableOf(columns: readonly string[], ...rows: readonly Cell[][]): TableModel {
  const values = (cells: Cell[]) =>
    `{${columns.map((key, n) => `${JSON.stringify(key)}:${JSON.stringify(cells[n])}`)}}`;
  const props = {
    id: 'table',
    label: 'Table',
    columns: columns.map((key) => ({ key, label: key })),
    rows: rows.map((cells, n) => ({ id: `${n}`, values: JSON.parse(values(cells)) })),
  };
  const element = parsedReport({ table: { type: 'DataTable', props } }).spec.elements.table;
  if (element?.type !== 'DataTable') throw new Error('No table');
  return new TableModel(element.props);
}
const ids = (rows: readonly Row[]) => rows.map(({ id }) => id).join('');

test.each<[string, Cell[], string, string]>([
  ['digits in texts by their value', ['item 10', 'item 9', 'Item 2'], '210', '012'],
  ['numbers by value, then texts, then what is missing', ['2', 10, null, 'b', 9, '1', -1], '6415032', '2305146'],
  ['equal values in the order of the source', [1, 1, 0, 1], '2013', '3102'],
])('a column sorts %s', (_how, cells, ascending, descending) => {
  const { rows } = tableOf(['a'], ...cells.map((cell) => [cell])).state;
  expect(ids(sortedRows(rows, 'a', false, 'en'))).toBe(ascending);
  expect(ids(sortedRows(rows, 'a', true, 'en'))).toBe(descending);
  expect(ids(sortedRows(rows, '', true, 'en'))).toBe(ids(rows));
});

test('a search looks into every cell as it reads, a filter at what the cell is', () => {
  const columns = ['__proto__', 'constructor'];
  const table = tableOf(columns, ['1', true], [1, null], ['North', 'e\nf'], ['south', 1.5]);
  const found = (query: string) => {
    table.search(query);
    return ids(table.state.rows);
  };
  expect(['NORTH', 'rue', '—', '.5', '1t', 'ef', ''].map(found)).toEqual(['2', '0', '1', '3', '', '', '0123']);

  expect(choicesOf(table.table, '__proto__').slice(0, 2)).toEqual([
    { value: '"1"', label: '1' },
    { value: '1', label: '1' },
  ]);
  table.filter('__proto__', '1');
  expect(ids(table.state.rows)).toBe('1');
  table.filter('constructor', 'true');
  expect(ids(table.state.rows)).toBe('');
  table.filter('constructor', '');
  expect(ids(table.state.rows)).toBe('1');
});

test('ticked rows outlast the filters that hide them, and are asked about in the order of the source', () => {
  const table = tableOf(['a'], ['x'], ['y'], ['x']);
  for (const id of ['2', '1', '0']) table.tick(id, true);
  expect(table.state.selected).toEqual(['0', '1', '2']);
  table.set({ page: 4 });
  table.search('x');
  expect(table.state).toMatchObject({ selected: ['0', '2'], page: 0 });
  table.clearSelection();
  table.search('');
  expect(table.state.selected).toEqual([]);

  table.tick('1', true);
  table.sortBy('a');
  table.sortBy('a');
  expect(table.state).toMatchObject({ sort: 'a', descending: true });
  table.reset();
  expect(table.state).toMatchObject({ selected: [], sort: '', descending: false });
});
