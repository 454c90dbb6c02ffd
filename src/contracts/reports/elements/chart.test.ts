import { expect, test } from 'vitest';
import { chart, faults, prices } from '../report.fixture.js';

const series = (...lines: object[]) => lines.map((line) => ({ value: 'close', label: 'Close', kind: 'line', ...line }));
const axes = { left: 'USD' };
const ohlc = { open: 'open', high: 'high', low: 'low', close: 'close' };
const bar = { kind: 'bar' };
const average = { label: 'Average' };

type Props = Parameters<typeof chart>[0];
type Case = [what: string, props: Props, rows?: Parameters<typeof prices>[1]];
const drawn = (props: Props, rows: Case[2]) => faults({ prices: prices('prices', rows), trend: chart(props) });

test.each<Case>([
  ['rows counted', { kind: 'bar', aggregate: 'count' }],
  ['rows added up', { kind: 'donut', aggregate: 'sum', value: 'close' }],
  ['a line with a gap', { kind: 'line', axes, series: series({}) }, [{ close: null }, { day: '1' }]],
  [
    'bars and a line on two axes',
    { kind: 'composed', axes: { ...axes, right: 'Units' }, series: series({ ...bar, axis: 'right' }, average) },
  ],
  ['stacked bars', { kind: 'bar', axes, stacked: true, series: series(bar, { ...bar, ...average, axis: 'left' }) }],
  [
    'candles with their volume and an average',
    { kind: 'candlestick', axes, ohlc: { ...ohlc, volume: 'volume', volumeLabel: 'Units' }, series: series(average) },
  ],
])('draws %s', (_what, props, rows) => {
  expect(drawn(props, rows)).toEqual([]);
});

const countedValue =
  'count ignores values and counts rows, so value is forbidden. To plot the numeric value column, use aggregate:sum, or omit aggregate/value and supply series with axes.';

test.each<[props: Props, ...messages: string[]]>([
  [{ kind: 'bar', aggregate: 'count', stacked: false }, 'Axes and stacking require series.'],
  [{ kind: 'area', aggregate: 'count' }, 'Use series for area/composed charts; legacy charts require aggregate.'],
  [{ kind: 'bar', aggregate: 'count', value: 'close' }, `aggregate | ${countedValue}`],
  [
    { kind: 'line', series: series({}), value: 'close' },
    'Series and candlestick charts use one row per category; omit aggregate/value.',
    'Series and candlestick charts require axes labels including units.',
  ],
  [{ kind: 'line', axes, series: series(bar) }, 'Mixed series require kind composed.'],
  [
    { kind: 'donut', axes, series: series({}) },
    'Donut does not support series.',
    'Mixed series require kind composed.',
  ],
  [{ kind: 'line', axes, series: series({ axis: 'right' }) }, 'Right-axis series require axes.right label.'],
  [
    { kind: 'line', axes: { ...axes, right: 'Units' }, series: series({}, {}) },
    'Right axis requires a right-axis series.',
    'Series labels must be unique.',
  ],
  [
    { kind: 'line', axes, stacked: true, series: series({}) },
    'Stacking requires bars or areas of one kind on the same axis.',
  ],
  [
    { kind: 'candlestick', axes, stacked: true, ohlc },
    'Candlestick volume has its own panel; no right axis or stacking.',
    'Stacking requires bars or areas of one kind on the same axis.',
  ],
  [
    { kind: 'candlestick', axes, series: series(bar) },
    'Candlestick requires ohlc columns.',
    'Candlestick overlays must be left-axis lines.',
  ],
  [{ kind: 'line', axes, series: series({}), ohlc }, 'ohlc is only supported by candlestick.'],
])('fields that contradict each other: %j', (props, ...messages) => {
  expect(drawn(props, undefined)).toEqual(messages.map((message) => `spec | elements | trend | props | ${message}`));
});

const line = { kind: 'line', axes, series: series({}) };
const candles = { kind: 'candlestick', axes, ohlc };
const categories = 'Series/candlestick categories must be unique nonempty strings or numbers in source order.';

test.each<[what: string, props: Props, rows: Case[2], ...messages: string[]]>([
  ['one day twice', line, [{}, {}], categories],
  ['a day without a name', line, [{ day: '' }], categories],
  ['a yes for a day', line, [{ day: true }], categories],
  ['a word for a price', line, [{ close: 'high' }], "Chart column 'close' must contain finite numbers or null gaps."],
  [
    'no such column',
    { ...line, series: series({ value: 'constructor' }) },
    [{}],
    "Chart column 'constructor' must contain finite numbers or null gaps.",
  ],
  [
    'bars that no page can hold',
    { kind: 'bar', axes, stacked: true, series: series(bar, { ...bar, ...average, value: 'low' }) },
    [{ close: 1.7e308, low: -1.7e308 }],
    'Stacked totals must be finite.',
    'Chart numeric extent is too large to render safely.',
  ],
  ['a low price above the first', candles, [{ low: 2.5 }], 'OHLC requires low <= open/close <= high.'],
  [
    'a gap in the prices, and one of them used twice',
    { ...candles, ohlc: { ...ohlc, high: 'close' } },
    [{ open: null }],
    "Chart column 'open' must contain finite numbers.",
    'OHLC columns must be distinct.',
  ],
  [
    'a negative volume',
    { ...candles, ohlc: { ...ohlc, volume: 'volume' } },
    [{ volume: -1 }],
    'Volume requires volumeLabel including units.',
    'Volume cannot be negative.',
  ],
  [
    'a label for no volume',
    { ...candles, ohlc: { ...ohlc, volumeLabel: 'Units' } },
    [{}],
    'volumeLabel requires volume column.',
  ],
  [
    'a category that is no column',
    { kind: 'bar', aggregate: 'count', category: 'month' },
    [{}],
    'Chart category must be a table column.',
  ],
  [
    'a gap in what is added up',
    { kind: 'bar', aggregate: 'sum', value: 'close' },
    [{ close: null }],
    'Sum charts require a finite numeric value column with no missing values.',
  ],
])('rows that cannot be drawn: %s', (_what, props, rows, ...messages) => {
  expect(drawn(props, rows)).toEqual(messages);
});
