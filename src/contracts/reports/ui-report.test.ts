import { expect, test } from 'vitest';
import { RandomReport } from './random-report.fixture.js';
import { faults, prices, reportOf, single, text } from './report.fixture.js';
import { MAX_SAVED_UI_REPORT_CHARS, parseUiReport } from './ui-report.js';

const stack = (...children: string[]) => ({ type: 'Stack', children });
const named = (count: number, element: object) =>
  Object.fromEntries(Array.from({ length: count }, (_, index) => [`e${index}`, element]));
/** Each level holds the next one; the last is a text. */
const levels = (count: number) => ({
  root: stack('1'),
  ...Object.fromEntries(Array.from({ length: count - 2 }, (_, level) => [level + 1, stack(`${level + 2}`)])),
  [count - 1]: text(),
});
const picture = { type: 'Image', props: { source: { kind: 'remote', url: 'https://a.b/c' }, alt: 'A cat' } };
const event = { id: 'e', time: '', device: 'd', severity: 'info', message: '' };

test.each<[what: string, elements: object]>([
  ['a single text', { a: text('') }],
  ['six levels', levels(6)],
  ['tables without rows', { events: { type: 'EventTable', props: { rows: [] } }, prices: prices('prices', []) }],
  ['a headline of zero', single('Metric', { label: 'a', value: 0 })],
  ['an empty list of children', single('Text', { text: 'a' }, { children: [] })],
])('takes %s', (_what, elements) => {
  expect(faults({ ...elements })).toEqual([]);
});

const tree = 'Report must be a tree, at most 6 levels deep.';
const missing = 'Report references a missing element.';
const unreachable = 'Every element must be reachable from the root.';

test.each<[what: string, elements: object, faults: string[]]>([
  ['seven levels', levels(7), [tree, unreachable]],
  ['a child listed twice', { root: stack('a', 'a'), a: text() }, [tree]],
  ['a shared child', { root: stack('a', 'b', 'c'), a: stack('c'), b: text(), c: text() }, [tree]],
  ['a circle', { root: stack('root') }, [tree]],
  ['a child that is not there', { root: stack('constructor') }, [missing]],
  ['a child without a name', { root: stack('') }, [missing]],
  ['an element outside the tree', { root: text(), a: text() }, [unreachable]],
  ['13 pictures', named(13, picture), ['At most 12 Image elements are supported.']],
  [
    '121 elements',
    { root: text(), ...named(120, text()) },
    ['At most 120 report elements are supported.', unreachable],
  ],
  [
    'one event in two tables',
    named(2, { type: 'EventTable', props: { rows: [event] } }),
    ['Event IDs must be unique across the report.'],
  ],
  [
    'a table under another name',
    { prices: prices('price') },
    [
      'spec | elements | prices | props | id | DataTable "prices" has props.id "price". Set props.id to "prices"; Chart/Filter/ActionBar table references use this element key.',
    ],
  ],
  [
    'repeated columns and rows',
    single(
      't',
      {},
      {
        type: 'DataTable',
        props: {
          id: 't',
          label: 't',
          columns: Array(2).fill({ key: 'a', label: 'a' }),
          rows: Array(2).fill({ id: 'r', values: { a: 1 } }),
        },
      },
    ),
    ['Table columns must be unique.', 'Table row IDs must be unique.'],
  ],
  [
    'rows that do not fit their columns',
    { t: prices('t', [{}, { more: 1 }, { open: undefined }]) },
    Array(2).fill('Table row values must match its columns; use null for missing data.'),
  ],
  [
    'a filter on what is no column',
    { t: prices('t'), f: { type: 'Filter', props: { table: 't', fields: ['day', 'toString'] } } },
    ['Filter fields must be unique table columns.'],
  ],
  [
    'actions on what is no table',
    single('ActionBar', { table: 'constructor' }),
    [
      'spec | elements | ActionBar | props | table | ActionBar "ActionBar" references "constructor", which is not a DataTable element. Add that DataTable with props.id equal to its element key and include it in the report tree, or point table to an existing DataTable key. Keep requested charts when repairing bindings; do not invent missing observations. If verified data is unavailable, explicitly report the unmet chart requirement.',
    ],
  ],
])('refuses %s', (_what, elements, expected) => {
  expect(faults({ ...elements })).toEqual(expected);
});

test.each<[place: string, elements: object, more?: Record<string, unknown>]>([
  ['Unrecognized key: "author"', { a: text() }, { author: 'me' }],
  ['schemaVersion', { a: text() }, { schemaVersion: 2 }],
  ['spec.elements.Text', single('Text', { text: 'a' }, { id: 'a' })],
  ['spec.elements.text.type', single('text', { text: 'a' })],
  ['spec.elements.Text.children', single('Text', { text: 'a' }, { children: ['a'] })],
  ['spec.elements.Stack.children', single('Stack', {})],
  ['spec.elements.ReportCard.props', { ReportCard: { type: 'ReportCard', children: [] } }],
  ['spec.elements.Metric.props.value', single('Metric', { label: 'a', value: '' })],
  ['spec.elements.Callout.props.title', single('Callout', { text: 'a', title: '' })],
  ['spec.elements.Timeline.props.items', single('Timeline', { items: [] })],
])('names the wrong field: %s', (place, elements, more) => {
  const [fault = ''] = faults({ ...elements }, more);
  expect(fault.replaceAll(' | ', '.')).toMatch(RegExp(`^${place}`));
});

test('says nothing of the whole while a part is of the wrong kind', () => {
  expect(faults({ root: stack('gone'), a: { type: 'Text', props: { text: 1 } } })).toHaveLength(1);
});

test('any text may be a key', () => {
  const document = reportOf({ t: prices('__proto__'), constructor: text() });
  const written = JSON.stringify(document).replaceAll('"t"', '"__proto__"').replaceAll('"day"', '"__proto__"');
  const report = parseUiReport(written);
  expect(JSON.parse(JSON.stringify(report))).toMatchObject(JSON.parse(written));
  expect(report.spec.elements.toString).toBeUndefined();
});

test('counts the characters before it reads any', () => {
  const document = JSON.stringify(reportOf({ a: text() }));
  expect(parseUiReport(document.padEnd(32_000))).toMatchObject({ title: 'Prices' });
  expect(() => parseUiReport(document.padEnd(32_001))).toThrow('Interactive reports support up to 32000 characters.');
  expect(() => parseUiReport('{'.repeat(100_001), MAX_SAVED_UI_REPORT_CHARS)).toThrow(/up to 100000 characters/);
  expect(() => parseUiReport('{')).toThrow(SyntaxError);
});

test('what has been read once is read again as the same', () => {
  for (let seed = 0; seed < 300; seed++) {
    const report = parseUiReport(JSON.stringify(new RandomReport(seed).document()));
    const written = JSON.stringify(report);
    expect(JSON.stringify(parseUiReport(written, MAX_SAVED_UI_REPORT_CHARS)), `seed ${seed}`).toBe(written);
  }
});
