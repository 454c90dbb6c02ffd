import { getDocumentProxy } from 'unpdf';
import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../tests/kit/browser.js';
import { OutputHost } from './output-host.fixture.js';
import { isScheduledResult } from './preview/scheduled-result.js';

const report = (title: string, rows = 60) =>
  JSON.stringify({
    schemaVersion: 1,
    title,
    source: { label: 'Log', reference: 'today', sample: false },
    spec: {
      root: 'all',
      elements: {
        all: { type: 'Stack', children: ['filter', 'switches', 'actions', 'note'] },
        filter: { type: 'Filter', props: { table: 'switches', fields: [] } },
        switches: {
          type: 'DataTable',
          props: {
            id: 'switches',
            label: 'Switches',
            pageSize: 25,
            columns: [{ key: 'name', label: 'Switch' }],
            rows: Array.from({ length: rows }, (_, row) => ({ id: `${row}`, values: { name: `acc-${row}` } })),
          },
        },
        actions: { type: 'ActionBar', props: { table: 'switches' } },
        note: { type: 'Text', props: { text: 'The end.' } },
      },
    },
  });

/** The Output tab, its controls found as its users find them. */
async function open(host: OutputHost, group: string) {
  const page = await openPage({ host });
  await page.getByRole('tab', { name: 'Output' }).click();
  await page.getByRole('button', { name: group }).click();
  const pane = page.getByRole('region', { name: 'File preview' });
  const file = (name: string) => page.getByRole('list', { name: 'Output files' }).getByRole('button', { name });
  return { page, pane, file, refresh: () => page.getByRole('button', { name: 'Refresh output' }).click() };
}

test('a preview keeps what its reader has done to it, until the file is another one', async () => {
  const host = new OutputHost();
  host.write('switches.ui.json', report('Restarts'), 'network-query');
  const { page, pane, file, refresh } = await open(host, 'View files');
  await pane.getByRole('heading', { name: 'Restarts' }).waitFor();
  await photograph(page, host, 'output-report');
  const search = pane.getByLabel('Search Switches');
  await search.fill('acc-');
  await pane.getByRole('checkbox').nth(3).check();
  await pane.getByText('The end.').scrollIntoViewIfNeeded();
  const state = async () => ({
    search: await search.inputValue(),
    ticked: await pane.getByRole('checkbox', { checked: true }).count(),
    end: await pane.getByText('The end.').evaluate((end) => end.getBoundingClientRect().top),
  });
  const before = await state();
  expect(before.ticked).toBe(1);

  host.write('more.md', '# More', 'network-query');
  host.send('onExecutionEvent', { type: 'completed', executionId: 'e1' });
  await file('more.md').waitFor();
  expect(await state()).toEqual(before);

  host.write('switches.ui.json', report('Restarts again'), 'network-query');
  await refresh();
  await pane.getByRole('heading', { name: 'Restarts again' }).waitFor();
  expect((await state()).ticked).toBe(0);

  host.files.delete('switches.ui.json');
  await refresh();
  await pane.getByRole('alert').getByText('Output file does not exist.').waitFor();
  expect(await pane.getByRole('heading', { name: 'Restarts again' }).count()).toBe(1);

  await pane.getByRole('checkbox').first().check();
  await pane.getByRole('button', { name: 'Ask about selected rows' }).press('Enter');
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe('Agents');
});

test('a long path is cut, and never makes the list wider', async () => {
  const host = new OutputHost();
  host.write(`agents/${crypto.randomUUID()}/orders-by-product.ui.json`, report('Orders'), 'network-query');
  const { file } = await open(host, 'View files');
  const list = file('orders-by-product.ui.json').locator('xpath=ancestor::ul');
  expect(await list.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)).toBe(0);
});

test('the version on the screen is deleted or none, and all files of a group only after a question', async () => {
  const host = new OutputHost();
  for (const name of ['a', 'b', 'c']) host.write(`${name}.txt`, name);
  host.write('kept.txt', 'kept', 'network-query');
  const { page, pane, file, refresh } = await open(host, 'Other files');
  await pane.getByText('c', { exact: true }).waitFor();
  host.write('c.txt', 'changed');
  await pane.getByRole('button', { name: 'Delete file' }).click();
  const question = page.getByRole('alertdialog');
  await question.getByRole('button', { name: 'Delete file' }).click();
  await question.getByRole('alert').getByText('Refresh its preview before deleting.').waitFor();
  await question.getByRole('button', { name: 'Cancel' }).click();
  await refresh();
  await pane.getByText('changed').waitFor();
  await pane.getByRole('button', { name: 'Delete file' }).click();
  await question.getByRole('button', { name: 'Delete file' }).click();
  await pane.getByText('b', { exact: true }).waitFor(); // the next one, ready for the keyboard
  await expect.poll(() => file('b.txt').evaluate((row) => row === document.activeElement)).toBe(true);

  await page.getByRole('button', { name: 'Clean All' }).click();
  await question.getByText('Remove 2 files from Other files').waitFor();
  await question.getByRole('button', { name: 'Clean All' }).click();
  await page.getByText('No files in this folder.').waitFor();
  await page.getByRole('button', { name: 'Clean All' }).click();
  await page.getByRole('status').getByText('No outputs to clean.').waitFor();
  expect([...host.files.keys()]).toEqual(['kept.txt']);
});

test('the keyboard alone finds a file, in folders too', async () => {
  const host = new OutputHost();
  for (let number = 0; number < 40; number++) host.write(`notes/${number}.txt`, `Note ${number}`);
  const { page, pane } = await open(host, 'Other files');
  await page.getByRole('searchbox', { name: 'Search output' }).focus();
  await page.keyboard.type('/1');
  await page.getByRole('list', { name: 'Output files' }).getByRole('listitem').nth(10).waitFor();
  for (const key of ['ArrowDown', 'ArrowDown', 'Enter']) await page.keyboard.press(key);
  await pane.getByText('Note 18').waitFor();

  await page.getByRole('button', { name: 'Reset filters' }).waitFor({ state: 'detached' });
  await page.getByRole('searchbox', { name: 'Search output' }).fill('');
  await page.getByRole('button', { name: 'Browse folders' }).click();
  await page.getByRole('searchbox', { name: 'Search output' }).focus();
  for (const key of ['ArrowDown', 'Enter']) await page.keyboard.press(key);
  await page.getByRole('button', { name: 'Up one folder' }).waitFor();
  await page.getByText('40 files · Folder view').waitFor();
  const focused = () => page.evaluate(() => document.activeElement?.textContent);
  await expect.poll(focused).toMatch(/^\d+\.txt/);
  for (const leaving of ['Up one folder', 'All agents', 'Other files']) {
    await page.getByRole('button', { name: leaving }).press('Enter');
    await page
      .getByRole('button', { name: leaving })
      .waitFor({ state: leaving === 'Other files' ? 'visible' : 'detached' });
    expect(await page.evaluate(() => document.activeElement === document.body)).toBe(false);
  }
});

test.each([
  ['page.html', '<script>document.body.textContent = "bad"</script><p>Fine.</p>', 'Fine.'],
  ['notes.md', '# Roses\n\n<b>raw</b>', 'Roses'],
  ['plan.docx', '', 'Office preview is not available.'],
])('a window of its own shows %s and asks for nothing else', async (path, text, expected) => {
  const host = new OutputHost();
  host.write(path, text);
  const page = await openPage({ host, hash: `#outputPreview=${path}&uiLanguage=en`, mayFail: true });
  const shown = path.endsWith('html') ? page.getByTitle('HTML report preview').contentFrame() : page;
  await shown.getByText(expected).waitFor();
  expect(await page.getByRole('button').count()).toBe(0);
  expect(host.requests.filter(({ operation }) => operation !== 'output.preview')).toEqual([]);
});

test.each(['long.md', 'long.html'])('all of %s comes out of the printer', async (path) => {
  const host = new OutputHost();
  host.write(
    path,
    Array.from({ length: 1_500 }, (_, line) =>
      path.endsWith('html') ? `<p>Line ${line}</p>` : `Line ${line}\n\n`,
    ).join(''),
  );
  const page = await openPage({ host, hash: `#outputPreview=${path}&uiLanguage=en`, mayFail: true });
  const shown = path.endsWith('html') ? page.getByTitle('Paper').contentFrame() : page;
  await shown.getByText('Line 99', { exact: true }).waitFor({ state: 'attached' });
  const sheets = async () => (await page.pdf()).toString('latin1').match(/\/Type \/Page\b/g)?.length;
  await expect.poll(sheets, { timeout: 10_000 }).toBeGreaterThan(40);
});

test('each line of a printed page in HTML stands whole on one sheet', async () => {
  const host = new OutputHost();
  const rows = Array.from(
    { length: 300 },
    (_, row) => `<tr><td>Row${row}.</td><td>${'word '.repeat(row % 40)}</td></tr>`,
  );
  const lines = Array.from({ length: 900 }, (_, line) => `Line${line}. ${'word '.repeat(line % 30)}`);
  host.write('long.html', `<p>${lines.join('')}</p><table>${rows.join('')}</table><p>The end.</p>`);
  const page = await openPage({ host, hash: '#outputPreview=long.html&uiLanguage=en', mayFail: true });
  await page.getByTitle('Paper').contentFrame().getByText('The end.').waitFor({ state: 'attached' });
  const pdf = await getDocumentProxy(new Uint8Array(await page.pdf({ preferCSSPageSize: true })));
  const sheets = await Promise.all(
    Array.from({ length: pdf.numPages }, async (_, index) => (await pdf.getPage(index + 1)).getTextContent()),
  );
  const isNumbering = /^[\d\s/]*$/; // in the margin
  const words = sheets.flatMap(({ items }) => items.filter((item) => 'str' in item && !isNumbering.test(item.str)));
  const margin = (10 / 25.4) * 72;
  const places = (words as { height: number; transform: number[] }[]).map(({ height, transform }) => ({
    below: (transform[5] ?? 0) - 0.2 * height,
    above: (transform[5] ?? 0) + 0.7 * height,
  }));
  expect(sheets.length).toBeGreaterThan(10);
  expect(Math.min(...places.map(({ below }) => below))).toBeGreaterThan(margin - 1);
  expect(Math.max(...places.map(({ above }) => above))).toBeLessThan(841.9 - margin + 1);
});

test('a printed page in HTML tells what is closed and what has to be scrolled in the window', async () => {
  const host = new OutputHost();
  const cells = Array.from({ length: 30 }, (_, at) => `<td style="min-width: 90px">Cell${at}.</td>`).join('');
  const lines = Array.from({ length: 30 }, (_, at) => `<p>Line${at}.</p>`).join('');
  const closed = '<details><summary>More</summary>Closed.</details>';
  const page = `<div style="overflow-x: auto"><table><tr>${cells}</tr></table></div>${closed}`;
  host.write('folded.html', `${page}<div style="height: 60px; overflow: auto">${lines}</div>`);
  const window = await openPage({ host, hash: '#outputPreview=folded.html&uiLanguage=en', mayFail: true });
  await window.getByTitle('Paper').contentFrame().getByText('Line29.').waitFor({ state: 'attached' });
  const pdf = await getDocumentProxy(new Uint8Array(await window.pdf({ preferCSSPageSize: true })));
  const { items } = await (await pdf.getPage(1)).getTextContent();
  const text = items.map((item) => ('str' in item ? item.str : '')).join('');
  for (const last of ['Cell29.', 'Closed.', 'Line29.']) expect(text).toContain(last);
});

test.each([
  ['fills the window', 1, 'body, main { min-height: 100vh }', '<main><p>One.</p><p>Last.</p></main>'],
  ['ends where the window does', 1, 'body { min-height: 100vh; display: grid; align-items: end }', 'Last.'],
  [
    'cuts off what is drawn across its side',
    2,
    'html, body { height: 100%; overflow-x: hidden } body { position: relative } hr { position: absolute; left: 99% }',
    '<hr style="width: 50%"><p style="margin-top: 1200px">Last.</p>',
  ],
  ['places its texts freely', 2, 'body { overflow-x: hidden } p { position: absolute; top: 1200px }', '<p>Last.</p>'],
  [
    'holds more than a line in a link',
    2,
    'a { overflow: hidden } b { float: left; padding-top: 1200px }',
    '<a><b>Last.</b></a>',
  ],
])('a page in HTML that %s is printed in its own size', async (_what, sheets, css, html) => {
  const host = new OutputHost();
  host.write('page.html', `<style>${css}</style>${html}`);
  const page = await openPage({ host, hash: '#outputPreview=page.html&uiLanguage=en', mayFail: true });
  await page.getByTitle('Paper').waitFor({ state: 'attached' });
  const pdf = await getDocumentProxy(new Uint8Array(await page.pdf({ preferCSSPageSize: true })));
  const { items } = await (await pdf.getPage(sheets)).getTextContent();
  const last = items.find((item) => 'str' in item && item.str === 'Last.');
  expect({ sheets: pdf.numPages, last }).toMatchObject({ sheets, last: { height: expect.closeTo(12) } });
});

test('a printed page in HTML has a sheet for bars without words, and none for closed answers', async () => {
  const host = new OutputHost();
  const bars = '<div style="height: 600px; background: blue">\n</div>'.repeat(3);
  host.write('page.html', `${bars}<div style="height: 0; overflow: hidden">${'<p>Closed.'.repeat(200)}</div>`);
  const page = await openPage({ host, hash: '#outputPreview=page.html&uiLanguage=en', mayFail: true });
  await page.getByTitle('Paper').waitFor({ state: 'attached' });
  const pdf = await getDocumentProxy(new Uint8Array(await page.pdf({ preferCSSPageSize: true })));
  expect(pdf.numPages).toBe(2);
});

test('each picture of a printed page in HTML stands whole on one sheet, however large it is', async () => {
  const host = new OutputHost();
  const picture = (width: number, height: number) =>
    `<p>Text</p><img src="data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='${width}' height='${height}'/>">`;
  const pictures = Array.from({ length: 30 }, (_, at) => picture(100, 150 + 37 * (at % 9)));
  host.write('long.html', [...pictures, picture(1_300, 200), picture(300, 2_000), '<p>The end.</p>'].join(''));
  const page = await openPage({ host, hash: '#outputPreview=long.html&uiLanguage=en', mayFail: true });
  const paper = page.getByTitle('Paper').contentFrame();
  await paper.getByText('The end.').waitFor({ state: 'attached' });
  await page.pdf({ preferCSSPageSize: true });
  const places = await paper.locator('img').evaluateAll((images) =>
    images.map((image) => {
      const { top, bottom, right } = image.getBoundingClientRect();
      const [first, last] = [top, bottom].map((edge) => Math.floor(edge / 1_046.93));
      return { isWhole: first === last, fits: right < 719 };
    }),
  );
  expect(places).toEqual(Array(32).fill({ isWhole: true, fits: true }));
});

test('a printed report tells all of its rows, columns and closed sections', async () => {
  const host = new OutputHost();
  const columns = Array.from({ length: 20 }, (_, at) => ({ key: `c${at}`, label: `Head${at}` }));
  const rows = Array.from({ length: 130 }, (_, row) => ({
    id: `r${row}`,
    values: Object.fromEntries(columns.map(({ key }, at) => [key, `R${row}C${at}.`])),
  }));
  const report = {
    schemaVersion: 1,
    title: 'Printed',
    source: { label: 'Test', reference: 'test', sample: true },
    spec: {
      root: 'all',
      elements: {
        all: { type: 'Stack', props: {}, children: ['table', 'more'] },
        table: { type: 'DataTable', props: { id: 'table', label: 'Rows', columns, rows } },
        more: { type: 'Accordion', props: { items: [{ title: 'More', content: 'Closed.' }] } },
      },
    },
  };
  host.write('rows.ui.json', JSON.stringify(report));
  const page = await openPage({ host, hash: '#outputPreview=rows.ui.json&uiLanguage=en', mayFail: true });
  await page.getByText('R0C0.').waitFor();
  const pdf = await getDocumentProxy(new Uint8Array(await page.pdf()));
  const sheets = await Promise.all(
    Array.from({ length: pdf.numPages }, async (_, index) => (await pdf.getPage(index + 1)).getTextContent()),
  );
  // Each as one piece: a value whose column is too narrow would be broken into several.
  const pieces = sheets.map(({ items }) => new Set(items.map((item) => ('str' in item ? item.str : ''))));
  const told = [...rows.flatMap(({ values }) => Object.values(values)), 'Closed.'];
  expect(told.filter((value) => !pieces.some((sheet) => sheet.has(value)))).toEqual([]);
  expect(pieces.every((sheet) => sheet.has('Head0'))).toBe(true); // no sheet without the head of its table
  expect(pieces.some((sheet) => sheet.has('Select'))).toBe(false);
  await expect.poll(() => page.getByText('R129C0.').count()).toBe(0); // the window draws what is in view again
});

const cells = (row: number, count: number) => Array.from({ length: count }, (_, at) => `R${row}C${at}.`);
const places = Array.from({ length: 150 }, (_, at) => `Place${at}.`);
test.each([
  [
    'a table of 60 columns',
    'wide.md',
    `|${' a |'.repeat(60)}\n|${' - |'.repeat(60)}\n| ${cells(0, 60).join(' | ')} |`,
    cells(0, 60),
  ],
  [
    'a page that is still being loaded',
    'long.html',
    `<table>${Array.from({ length: 5_000 }, (_, row) => `<tr><td>${cells(row, 6).join('<td>')}`).join('')}</table>`,
    Array.from({ length: 5_000 }, (_, row) => cells(row, 6)).flat(),
  ],
  [
    'a page with a cover as high as the window',
    'cover.html',
    `<style>.h-100vh { height: 100vh }</style><h1 class="h-100vh">Cover</h1><p>${places.join('<p>')}`,
    places,
  ],
  [
    'a page of which only the middle is scrolled',
    'middle.html',
    `<style>html, body, main { height: 100%; overflow: hidden } main { overflow: auto } hr { width: 1300px }</style><main><hr>${places.join('<p>')}`,
    places,
  ],
  [
    'the list of places below a map',
    'map.ui.json',
    JSON.stringify({
      schemaVersion: 1,
      title: 'Map',
      source: { label: 'Test', reference: 'test', sample: true },
      spec: {
        root: 'map',
        elements: {
          map: {
            type: 'LocationMap',
            props: {
              title: 'Places',
              locations: places.map((label, at) => ({ id: label, label, latitude: at / 2, longitude: at })),
            },
          },
        },
      },
    }),
    places,
  ],
])('%s is printed whole, and nothing twice', async (_what, path, text, told) => {
  const host = new OutputHost();
  host.write(path, text);
  const page = await openPage({ host, hash: `#outputPreview=${path}&uiLanguage=en`, mayFail: true });
  if (path.endsWith('html')) await page.getByTitle('Paper').waitFor({ state: 'attached' });
  else await page.getByText(told[0] ?? '', { exact: true }).waitFor();
  const pdf = await getDocumentProxy(new Uint8Array(await page.pdf({ preferCSSPageSize: true })));
  const printed: string[] = [];
  for (let sheet = 1; sheet <= pdf.numPages; sheet++) {
    const { items } = await (await pdf.getPage(sheet)).getTextContent();
    printed.push(...items.map((item) => ('str' in item ? item.str : '')));
  }
  expect(
    printed
      .join(' ')
      .match(/(R\d+C|Place)\d+\./g)
      ?.toSorted(),
  ).toEqual(told.toSorted());
});

test('a text that only begins like the file of a scheduled task does not hold the window', () => {
  expect(isScheduledResult(`# Scheduled result\n\n${'Status: done\n'.repeat(60)}`)).toBe(false);
});

test('the file of a scheduled task begins with its answer, and tells each fact on a line of its own', async () => {
  const host = new OutputHost();
  const facts = 'Status: succeeded\nStarted: 2026-05-14T08:00:00.000Z\nFailure: none';
  const text = `# Scheduled result\n\n${facts}\n\nInspect it.\n\n## Retained Agent result\n\n# Roses\n\nWater them.\n`;
  host.write('result.md', text);
  const page = await openPage({ host, hash: '#outputPreview=result.md&uiLanguage=en', mayFail: true });
  await page.getByRole('heading', { name: 'Roses' }).waitFor();
  const shown = await page.getByRole('region', { name: 'File preview' }).innerText();
  expect(shown).toMatch(
    /^result\.md\s+Roses\s+Water them\.\s+Status: succeeded\nStarted: May 14, 2026, .*\nFailure: none$/,
  );
});
