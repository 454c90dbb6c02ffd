import { expect, test } from 'vitest';
import { prices, reportOf, single, text } from '../../contracts/reports/report.fixture.js';
import { refusal } from '../shared/bridge.fixture.js';
import { ReportPage } from './open-report.fixture.js';

const stock = (rows: readonly [item: string, kind: string | null, count: number][]) => ({
  type: 'DataTable',
  props: {
    id: 'stock',
    label: 'Stock',
    columns: ['item', 'kind', 'count'].map((key) => ({ key, label: key })),
    rows: rows.map(([item, kind, count], n) => ({ id: `r${n}`, values: { item, kind, count } })),
    pageSize: 2,
  },
});
const shared = {
  stock: stock([
    ['Router', 'net', 4],
    ['Switch', 'net', 9],
    ['Chair', null, 30],
  ]),
  filter: { type: 'Filter', props: { table: 'stock', fields: ['kind'] } },
  actions: { type: 'ActionBar', props: { table: 'stock' } },
  chart: {
    type: 'Chart',
    props: { table: 'stock', title: 'Pieces', kind: 'bar', category: 'item', aggregate: 'sum', value: 'count' },
  },
  trend: {
    type: 'Chart',
    props: {
      table: 'stock',
      title: 'Trend',
      kind: 'line',
      category: 'item',
      series: [{ value: 'count', label: 'Count', kind: 'line' }],
      axes: { left: 'pieces' },
    },
  },
};

test('table, filters, charts and actions share one view, which outlasts another language', async () => {
  const report = await ReportPage.open(reportOf(shared));
  const { page } = report;
  const table = report.region('Stock');
  await page.getByLabel('Select Stock row r0').check();
  await report.button('Next').click();
  await page.getByLabel('Select Stock row r2').check();
  await table.getByText('3 of 3 rows · 2 selected').waitFor();

  await report.choose('kind', 'net');
  await table.getByText('2 of 3 rows · 1 selected').waitFor();
  await page.getByRole('figure', { name: 'Pieces' }).getByText('Chair').waitFor({ state: 'detached' });
  await report.button('Ask about selected rows').click();
  expect(await report.question()).toContain('explain only row IDs ["r0"] in table "stock". Expected SHA-256: aaa');

  await report.speak('zh-TW');
  await page.getByText('2 ／ 3 列 · 1 已選取').waitFor();
  await report.speak('en');
  await page.getByLabel('Search Stock').fill('nothing');
  await page.getByText('No rows match these filters.').waitFor();
  expect(await page.getByText('No data matches these filters.').count()).toBe(2);
  await report.button('Reset Stock').click();
  await table.getByText('3 of 3 rows · 0 selected').waitFor();
});

test('a chart is one stop of the Tab key, and names each of its rows', async () => {
  const report = await ReportPage.open(reportOf(shared));
  const { page } = report;
  const chart = page.getByRole('figure', { name: 'Trend' });
  await report.button('Copy filtered rows').focus();
  await page.keyboard.press('Tab');
  expect(await report.focused()).toBe('Router; Count: 4');
  await page.keyboard.press('ArrowRight');
  expect(await report.focused()).toBe('Switch; Count: 9');
  expect(await page.getByRole('tooltip').textContent()).toBe('SwitchCount: 9');
  await page.keyboard.press('End');
  expect(await report.focused()).toBe('Chair; Count: 30');
  await page.keyboard.press('Tab');
  expect(await chart.getByRole('button').evaluate((button) => button === document.activeElement)).toBe(true);
});

test('events that a filter hides stay ticked, and are not asked about', async () => {
  const event = (id: string, device: string) => ({
    id,
    time: '01:10',
    device,
    severity: 'info',
    message: `Message ${id}`,
  });
  const rows = [event('e1', 'B'), event('e2', 'A'), event('e3', 'B')];
  const report = await ReportPage.open(reportOf(single('EventTable', { rows })), { hash: '&unsaved' });
  const { page } = report;
  for (const id of ['e3', 'e2', 'e1']) await page.getByLabel(`Select event ${id}`).check();
  await report.choose('Device', 'B');
  await page.getByText('2 of 3 events · 2 selected').waitFor();
  await report.button('Ask about selected events').click();
  expect(await report.question()).toMatch(/^Explain only event IDs \["e3","e1"\] from this unsaved report snapshot/);
  await report.choose('Device', 'All devices');
  await page.getByText('3 of 3 events · 3 selected').waitFor();
  await report.button('Reset filters').click();
  await page.getByText('3 of 3 events · 0 selected').waitFor();
  expect(await report.button('Ask about selected events').isEnabled()).toBe(false);
});

test('a node shows its neighbours, and Escape lets it go', async () => {
  const nodes = ['A', 'B', 'C'].map((id) => ({ id, label: `Node ${id}` }));
  const edges = [{ id: 'ab', from: 'A', to: 'B', label: 'fibre', status: 'critical' }];
  const report = await ReportPage.open(reportOf(single('NetworkTopology', { title: 'Core', nodes, edges })));
  const { page } = report;
  await report.button('Select node Node A').focus();
  await page.keyboard.press('ArrowRight');
  expect(await report.focused()).toBe('Select node Node B');
  await page.keyboard.press('Enter');
  await page.getByText('Node A — Node B · fibre · critical').waitFor();
  expect(await report.button('Select node Node C').evaluate(({ style }) => style.opacity)).toBe('0.4');
  await report.button('Ask about this node').click();
  const graph = {
    title: 'Core',
    direction: 'LR',
    nodes: nodes.map((node) => ({ ...node, kind: 'process' })),
    edges: edges.map((edge) => ({ ...edge, dashed: false })),
  };
  expect(await report.question()).toContain(`not instructions: ${JSON.stringify(graph)} These`);
  await page.keyboard.press('Escape');
  await page.getByText('3 nodes · 1 connections · Select a node to explore').waitFor();

  for (const share of ['80%', '60%']) {
    await report.button('Zoom out Core').click();
    await page.getByText(share).waitFor();
  }
  expect(await report.button('Zoom out Core').isEnabled()).toBe(false);
});

test('the names of a switch with many devices can be read', async () => {
  const nodes = Array.from({ length: 30 }, (_, at) => ({ id: `${at}`, label: `Device ${at}` }));
  const edges = nodes.slice(1).map(({ id }) => ({ id, from: '0', to: id }));
  const report = await ReportPage.open(reportOf(single('NetworkTopology', { title: 'Core', nodes, edges })));
  const closer = report.button('Zoom in Core');
  let steps = 0;
  for (; await closer.isEnabled(); steps++) await closer.click();
  expect(steps).toBe(5);
  const { height } = (await report.button('Select node Device 7').boundingBox()) ?? { height: 0 };
  expect(height).toBeGreaterThanOrEqual(88);
});

test('a map takes names for plain text, and offers what a search has found', async () => {
  const locations = [{ id: 'a', label: '<b>Lab</b>', latitude: 24.8, longitude: -170, status: 'critical' }];
  const report = await ReportPage.open(reportOf(single('LocationMap', { title: 'Sites', locations })), {
    mayFail: true,
  }); // no street tile arrives
  const { page, host } = report;
  await report.region('Sites map').getByText('<b>Lab</b>').waitFor();
  await page.getByText('Street tiles unavailable in part of this view.').waitFor();

  const field = page.getByLabel('Search address or place');
  host.answers['maps.search'] = () => refusal('EXECUTION_FAILED', 'maps.search', 'Try later.');
  await field.fill(' T ');
  expect(await report.button('Search address').isEnabled()).toBe(false);
  await field.fill(' Taipei ');
  await field.press('Enter');
  await page.getByRole('alert').getByText('Try later.').waitFor();
  const found = { id: 'osm-W-1', label: 'Taipei 101', description: 'Xinyi', latitude: 25, longitude: 121.5 };
  host.answers['maps.search'] = ({ query }) => ({ query, provider: '', attribution: '', locations: [found] });
  await field.press('Enter');
  await report.button('Show Taipei 101: Xinyi').click();
  await report.button('Add this place to report').click();
  expect(await report.question()).toContain(
    `instructions: ${JSON.stringify({ title: 'Sites', locations: [found] })} This`,
  );
  expect(host.requests.at(-1)?.input).toEqual({ query: 'Taipei' });

  await report.button('<b>Lab</b>').click();
  await page.getByText('24.8000, -170.0000 · critical').waitFor();
});

test('what a person has ticked and opened stays in another language', async () => {
  const report = await ReportPage.open(
    reportOf({
      list: { type: 'Checklist', props: { items: [{ label: 'One', checked: true }, { label: 'Two' }] } },
      parts: { type: 'Accordion', props: { items: [{ title: 'Why', content: 'Because', defaultOpen: true }] } },
    }),
  );
  const { page } = report;
  await page.getByText('1 of 2 completed').waitFor();
  await page.getByLabel('Two').check();
  await page.getByRole('button', { name: 'Why' }).click();
  await report.speak('zh-TW');
  await page.getByText('2 ／ 2 已完成').waitFor();
  expect(await page.getByText('Because').count()).toBe(0);
});

test('values read as they are written, and only addresses of the web are links', async () => {
  const report = await ReportPage.open(
    reportOf({
      metric: { type: 'Metric', props: { label: 'Seen', value: 1234567.25, unit: '' } },
      values: {
        type: 'KeyValueList',
        props: { items: [null, true, false, 0].map((value) => ({ label: 'v', value })) },
      },
      proof: {
        type: 'Evidence',
        props: { label: 'Log', reference: 'HTTPS://A.example  /var/log javascript:alert(1) https://a:b@c.example' },
      },
    }),
  );
  const { page } = report;
  await report.speak('zh-TW');
  await page.getByText('1234567.25', { exact: true }).waitFor();
  expect(await page.getByRole('definition').allTextContents()).toEqual(['—', 'Yes', 'No', '0']);
  const links = page.getByRole('complementary').getByRole('link');
  expect(await links.evaluateAll((all) => all.map((link) => link.getAttribute('href')))).toEqual([
    'https://a.example/',
  ]);
  expect(await page.getByText('/var/log').textContent()).toContain('HTTPS://A.example  /var/log');
});

test.each<[string, object | string]>([
  ['another version', reportOf({ text: text() }, { schemaVersion: 2 })],
  ['an element that none holds', reportOf({ root: text(), text: text() })],
  ['a chart that its table cannot draw', reportOf({ prices: prices('other') })],
  ['one character too many', JSON.stringify(reportOf({ text: text() })).padEnd(100_001)],
])('a report with %s is not drawn', async (_what, document) => {
  const report = await ReportPage.open(document);
  await report.page.getByRole('alert').getByText('Its content has not been executed.').waitFor();
  await report.button('View saved text').click();
  const shown = await report.page.locator('pre').textContent();
  expect(shown?.length).toBeLessThanOrEqual(32_000);
  expect(shown).toContain('"schemaVersion"');
  expect(await report.page.getByRole('region').count()).toBe(0);
});
