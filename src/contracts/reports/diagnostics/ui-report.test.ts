import { expect, test } from 'vitest';
import { chart, parsedReport, prices, text } from '../report.fixture.js';
import { diagnoseUiReport } from './ui-report.js';

const table = (...cells: (string | null)[]) => {
  const columns = [
    { key: 'a', label: 'a' },
    { key: 'b', label: 'b' },
  ];
  const rows = [cells.slice(0, 2), cells.slice(2)].map(([a, b], index) => ({ id: `${index}`, values: { a, b } }));
  return { type: 'DataTable', props: { id: 'table', label: 'Table', columns, rows } };
};
const counted = chart({ kind: 'bar', aggregate: 'count' });

test.each<[what: string, elements: object, warnings: string[]]>([
  ['three elements of text', { a: text(), b: text() }, []],
  [
    'four elements of text',
    { a: text(), b: text(), c: text() },
    [
      'UI report structure: report uses only text/container blocks without structured visual components (Metric, DataTable, KeyValueList, Chart, Timeline, Checklist).',
    ],
  ],
  ['a table half empty', { table: table('a', null, '', 'b') }, []],
  [
    'a table emptier than that',
    { table: table('a', null, '', null) },
    ["DataTable 'table': over 50% of table cells are empty/null; remove unpopulated columns or use KeyValueList."],
  ],
  [
    'a single row, drawn',
    { prices: prices('prices', [{}]), trend: counted },
    [
      "DataTable 'prices': table has only 1 row; use KeyValueList or Metric for single-record data, or include comparison rows.",
      "Chart 'trend': source table 'prices' has fewer than 2 distinct 'day' categories, producing a degenerate chart.",
    ],
  ],
  ['two categories that look alike', { prices: prices('prices', [{ day: 1 }, { day: '1' }]), trend: counted }, []],
])('%s', (_what, elements, warnings) => {
  expect(diagnoseUiReport(parsedReport({ ...elements })).warnings).toEqual(warnings);
});
