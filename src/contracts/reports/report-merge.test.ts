import { expect, test } from 'vitest';
import { RandomReport } from './random-report.fixture.js';
import { chart, parsedReport, prices, text } from './report.fixture.js';
import { mergeUiReports, UiReportSourceMismatchError } from './report-merge.js';
import { parseUiReport, type UiReportSchema } from './ui-report.js';

const stack = (children: string[], props = {}) => ({ type: 'Stack', props, children });
const card = (...children: string[]) => ({ type: 'ReportCard', props: { title: 'a' }, children });
const events = (...ids: string[]) => {
  const rows = ids.map((id) => ({ id, time: '', device: 'd', severity: 'info', message: '' }));
  return { type: 'EventTable', props: { rows } };
};

const childrenOf = ({ spec }: UiReportSchema, key = spec.root) => spec.elements[key]?.children;
function idsOf({ spec }: UiReportSchema, key: string): string[] | undefined {
  const element = spec.elements[key];
  return element && 'rows' in element.props ? element.props.rows.map(({ id }) => id) : undefined;
}

test('rows go into the saved table, replacing those of the same id, and the rest beside it', () => {
  const saved = parsedReport({
    root: stack(['intro', 'prices', 'summary']),
    intro: text(),
    prices: prices('prices', [{}, {}, {}]),
    summary: text(),
  });
  const table = prices('prices', [{ day: 9 }]);
  const news = parsedReport(
    {
      root: stack(['summary', 'prices', 'trend'], { direction: 'vertical' }),
      summary: text(),
      prices: table,
      trend: chart({ kind: 'bar', aggregate: 'count' }),
    },
    { title: 'News', source: { ...saved.source, sample: false } },
  );
  const before = JSON.stringify([saved, news]);

  const appended = mergeUiReports(saved, news);
  expect(childrenOf(appended)).toEqual(['intro', 'prices', 'summary', 'summary_2', 'trend']);
  expect(idsOf(appended, 'prices')).toEqual(['r1', 'r2', 'r0']);
  expect(appended).toMatchObject({ title: 'Prices', source: { sample: true } });

  const prepended = mergeUiReports(saved, news, 'prepend');
  expect(childrenOf(prepended)).toEqual(['summary_2', 'trend', 'intro', 'prices', 'summary']);
  expect(idsOf(prepended, 'prices')).toEqual(['r0', 'r1', 'r2']);
  expect(prepended.title).toBe('News');
  expect(JSON.stringify([saved, news])).toBe(before);
});

test('a table of other columns gets a key of its own, and what draws it follows', () => {
  const saved = parsedReport({ prices: prices('prices'), prices_2: text() });
  const news = parsedReport({
    prices: prices('prices', [{ more: 1 }]),
    trend: chart({ kind: 'bar', aggregate: 'count' }),
  });
  const { elements } = mergeUiReports(saved, news).spec;
  expect(elements.prices_3).toMatchObject({ props: { id: 'prices_3', columns: { length: 7 } } });
  expect(elements.trend).toMatchObject({ props: { table: 'prices_3' } });
});

test.each([
  ['a text', { a: text() }, 'root', ['a', 'b']],
  ['a card', { root: card('a'), a: text() }, 'root_2', ['root', 'b']],
  ['a row', { root: stack(['a'], { direction: 'horizontal' }), a: text() }, 'root_2', ['root', 'b']],
])('a saved report whose top is %s gets a new one', (_what, elements, root, children) => {
  const merged = mergeUiReports(parsedReport(elements), parsedReport({ b: text() }));
  expect(merged.spec.root).toBe(root);
  expect(childrenOf(merged)).toEqual(children);
});

test('a row of elements stays together', () => {
  const saved = parsedReport({ root: stack(['a']), a: text() });
  const merged = mergeUiReports(saved, parsedReport({ root: stack(['a'], { direction: 'grid' }), a: text() }));
  expect(childrenOf(merged)).toEqual(['a', 'root_2']);
  expect(childrenOf(merged, 'root_2')).toEqual(['a_2']);
});

test('cards whose tables are all saved ones leave no trace, empty ones of the saved report stay', () => {
  const saved = parsedReport({ root: stack(['prices', 'empty']), prices: prices('prices'), empty: card() });
  const news = parsedReport({
    root: stack(['outer']),
    outer: card('inner'),
    inner: card('prices'),
    prices: prices('prices'),
  });
  expect(mergeUiReports(saved, news)).toEqual(saved);
});

test('events keep their ids apart', () => {
  const saved = parsedReport({ log: events('e1', 'e1_2'), more: events('e2') });
  const merged = mergeUiReports(saved, parsedReport({ log: events('e3'), other: events('e1', 'e2', 'e4') }));
  expect(idsOf(merged, 'log')).toEqual(['e1', 'e1_2', 'e3']);
  expect(idsOf(merged, 'other')).toEqual(['e1_3', 'e2_2', 'e4']);
});

test.each([{ label: 'Another' }, { reference: 'another' }])('another source is refused: %j', (other) => {
  const saved = parsedReport({ a: text() });
  const news = { ...saved, source: { ...saved.source, ...other } };
  expect(() => mergeUiReports(saved, news)).toThrow(UiReportSourceMismatchError);
});

test('whatever is merged, nothing of it is lost', () => {
  const shown = ({ spec }: UiReportSchema) =>
    Object.values(spec.elements).flatMap(({ type, props }) =>
      /Stack|Card|Table/.test(type) ? [] : [type + Object.keys(props)],
    );
  for (let seed = 0; seed < 200; seed++) {
    const [saved, news] = [seed, seed + 1].map((own) =>
      parseUiReport(JSON.stringify(new RandomReport(own).document())),
    );
    if (!saved || !news) return;
    const merged = mergeUiReports(saved, news, seed % 2 ? 'append' : 'prepend');
    expect(shown(merged).sort(), `seed ${seed}`).toEqual([...shown(saved), ...shown(news)].sort());
    expect(Object.keys(merged.spec.elements)).toEqual(expect.arrayContaining(Object.keys(saved.spec.elements)));
  }
});
