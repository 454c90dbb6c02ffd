import { expect, test } from 'vitest';
import { chart, prices, reportOf, text } from '../../contracts/reports/report.fixture.js';
import { UiReportSchema } from '../../contracts/reports/ui-report.js';
import { callTool } from './agent.fixture.js';
import { TestPublisher } from './publisher.fixture.js';
import { createRenderUiTool } from './render-ui.js';

function presenting() {
  const publisher = new TestPublisher();
  const tool = createRenderUiTool(publisher);
  return {
    publisher,
    tool,
    present: async (args: object) => JSON.parse(await callTool([tool], 'render_ui', { ...args })),
  };
}

const axes = { left: 'USD' };
const ohlc = { open: 'open', high: 'high', low: 'low', close: 'close' };
const line = (value: string) => ({ value, label: value, kind: 'line' });

test('saves a report as text, and lists its charts by what they measure', async () => {
  const { publisher, present } = presenting();
  const report = reportOf({
    prices: prices('prices'),
    rows: chart({ kind: 'bar', aggregate: 'count', title: 'Rows' }),
    sum: chart({ kind: 'donut', aggregate: 'sum', value: 'volume', title: 'Sum' }),
    lines: chart({ kind: 'line', axes, series: [line('open'), line('close')], title: 'Lines' }),
    candles: chart({ kind: 'candlestick', axes, ohlc, series: [line('close')], title: 'Candles' }),
  });
  const { charts, chartInventoryScope, presentationNote } = await present({ path: 'a.ui.json', report });
  expect(publisher.written).toMatchObject([{ path: 'a.ui.json', mode: 'override', content: expect.any(String) }]);
  expect(JSON.parse(String(publisher.written[0]?.content))).toEqual(UiReportSchema.parse(report));
  expect(charts).toEqual([
    { title: 'Rows', kind: 'bar', measure: 'row count' },
    { title: 'Sum', kind: 'donut', measure: 'volume' },
    { title: 'Lines', kind: 'line', measure: ['open', 'close'] },
    { title: 'Candles', kind: 'candlestick', measure: ohlc, overlays: ['close'] },
  ]);
  expect(chartInventoryScope).toBe('submitted-report');
  expect(presentationNote).toMatch(/^The submitted report\/content passed structural validation.*the report\.$/);
});

test('shows previews under the id of the call, and asks once for a better one of each kind', async () => {
  const { publisher, present } = presenting();
  const notes = [
    await present({ save: false, content: 'draft' }),
    await present({ save: false, content: 'draft', title: 'Notes' }),
    await present({ save: false, report: reportOf({ a: text('draft') }) }),
  ].map(({ presentationNote }) => presentationNote.endsWith('do not loop more than once.'));
  expect(notes).toEqual([true, false, true]);
  expect(publisher.shown).toMatchObject([
    { id: 'call', kind: 'text', title: 'Preview', content: 'draft' },
    { title: 'Notes' },
    { id: 'call', kind: 'report', report: { spec: { elements: { a: { children: [] } } } } },
  ]);
});

test('has an Office document made, of which it says no more than the receipt', async () => {
  const { publisher, present } = presenting();
  const artifact = { format: 'docx', title: 'a', blocks: [{ type: 'paragraph', text: 'a' }] };
  expect(await present({ path: 'a.docx', artifact })).toEqual({ ok: true, data: expect.anything() });
  expect(publisher.written).toEqual([{ path: 'a.docx', artifact }]);
});

test('says in plain words what is wrong with a report, and nothing twice', async () => {
  const { publisher, present } = presenting();
  const rows = Array.from({ length: 60 }, (_, index) => ({ day: index, [`column ${index}`]: [] }));
  const wrong = reportOf({ prices: prices('prices', rows), 'my trend': chart({ kind: 'Line' }) });
  const message: string = await present({ path: 'a.ui.json', report: wrong }).catch((error: Error) => error.message);
  const [first, second, ...others] = message.split('\n');
  expect(first).toBe('Nothing was sent. Correct the call:');
  expect(second).toBe(
    '- report.spec.elements.prices.props.rows[0].values["column 0"]: Use a text of at most 2000 characters, a finite number, true, false or null.',
  );
  expect(others.at(-1)).toBe('And 21 more.');
  expect(message.length).toBeLessThan(8_000);
  expect(publisher.written).toEqual([]);
});

test('teaches the model by reports that are right', () => {
  const { description } = presenting().tool;
  const [lines, linked] = [...description.matchAll(/: (\{".*?\}+)\. /g)].map(([, json = '']) => JSON.parse(json));
  expect(UiReportSchema.parse(linked).spec.elements.trend?.type).toBe('Chart');
  const { root, ...elements } = linked.spec.elements;
  expect(() => UiReportSchema.parse(reportOf({ ...elements, lines }))).not.toThrow();
});

test('describes its arguments in words that every provider takes', () => {
  const parameters = JSON.stringify(presenting().tool.parameters);
  expect(parameters).toMatch(/"anyOf":\[\{"type":"object","properties":\{"type":\{"type":"string","const":"Image"/);
  expect(parameters).not.toContain('"oneOf"');
});
