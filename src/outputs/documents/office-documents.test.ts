import { XMLValidator } from 'fast-xml-parser';
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import type { OfficeDocumentSchema, SlideSchema } from '../../contracts/outputs/office-document.js';
import { normalizePptxContentTypes } from './deck-package.js';
import { generateOfficeDocument } from './office-documents.js';

const png = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
const picture = (width: number, height: number) => ({
  format: 'png' as const,
  base64: png,
  width,
  height,
  alt: 'Cats',
});
const awkward = `<b> & "報告" 'x'`;

/** The texts of the package. Each is XML, and each part that it declares is there. */
async function partsOf(document: OfficeDocumentSchema): Promise<Record<string, string>> {
  const files = unzipSync(await generateOfficeDocument(document));
  const texts = Object.entries(files).filter(([name]) => /\.(xml|rels)$/.test(name));
  const parts = Object.fromEntries(texts.map(([name, bytes]) => [name, strFromU8(bytes)]));
  for (const [name, text] of Object.entries(parts)) expect([name, XMLValidator.validate(text)]).toEqual([name, true]);
  const declared = parts['[Content_Types].xml']?.matchAll(/PartName="\/([^"]+)"/g) ?? [];
  expect([...declared].map(([, name]) => name).filter((name) => !name || !(name in files))).toEqual([]);
  return parts;
}

const word = (...blocks: Extract<OfficeDocumentSchema, { format: 'docx' }>['blocks']) =>
  partsOf({ format: 'docx', title: awkward, blocks });

test('a Word document has its title, texts, headings, tables and pictures', async () => {
  const { 'word/document.xml': body = '', 'docProps/core.xml': properties } = await word(
    { type: 'heading', level: 2, text: 'Sites' },
    { type: 'paragraph', text: 'one\n\ttwo' },
    { type: 'table', headers: ['Site', awkward], rows: [['North', 'a remark that is much longer']] },
    { type: 'image', ...picture(600, 800), caption: 'Two cats' },
    { type: 'image', ...picture(300, 200) },
  );
  expect(properties?.match(/vuduzuzo/g)).toHaveLength(2); // who made it, and who changed it last
  expect(body).toMatch(/<w:pStyle w:val="Title"\/>.*<w:pStyle w:val="Heading2"\/>.*Sites/);
  expect(body).toMatch(/one<\/w:t><w:cr\/><w:tab\/><w:t[^>]*>two/);
  expect(body.match(/<w:tblHeader\/>/g)).toHaveLength(1);
  const [site = 0, remark = 0] = [...body.matchAll(/<w:gridCol w:w="(\d+)"/g)].map(([, width]) => Number(width));
  expect(remark).toBeGreaterThan(2 * site);
  const pixels = (value: string) => Number(value) / 9_525;
  const sizes = [...body.matchAll(/<wp:extent cx="(\d+)" cy="(\d+)"/g)];
  expect(sizes.map(([, width = '', height = '']) => [pixels(width), pixels(height)])).toEqual([
    [540, 720],
    [300, 200],
  ]);
});

test('each column of a table has room for its longest word, and letters shrink where that is not enough', async () => {
  const remark = 'a remark of many short words that goes on and on and on and on and on';
  const widthsOf = async (headers: string[], cells: string[]) => {
    const { 'word/document.xml': body = '' } = await word({ type: 'table', headers, rows: [cells] });
    return {
      widths: [...body.matchAll(/<w:gridCol w:w="(\d+)"/g)].map(([, width]) => Number(width)),
      size: Number(/.*<w:sz w:val="(\d+)"/s.exec(body)?.[1]),
    };
  };
  const narrow = await widthsOf(['€', 'Site', 'Who', 'Remark'], ['€120,000', 'North', 'Oberhausen', remark]);
  expect(narrow.widths[0]).toBeGreaterThan(8 * 125 + 230);
  expect(narrow.widths[2]).toBeGreaterThan(10 * 125 + 230);
  expect(narrow.size).toBe(22);
  const wide = await widthsOf([...'abcdefgh'], Array(8).fill('€120,000.00'));
  expect(Math.min(...wide.widths)).toBeGreaterThan(11 * 125 * (wide.size / 22) + 230);
});

test('a row of a table stays on one page only where it fits on one', async () => {
  const long = 'a word '.repeat(280);
  const rows = [
    ['North', 'short', 'x'],
    ['South', long, long],
    ['East', 'line\n'.repeat(80), 'x'],
  ];
  const { 'word/document.xml': body = '' } = await word({
    type: 'table',
    headers: ['Site', 'Finding', 'Advice'],
    rows,
  });
  const kept = body
    .split('<w:tr>')
    .slice(1)
    .map((row) => /<w:cantSplit\/>/.test(row));
  expect(kept).toEqual([true, true, false, false]);
});

test('Arabic and Hebrew begin on the right, in whole tables and slides too', async () => {
  const { 'word/document.xml': body = '' } = await word(
    { type: 'paragraph', text: '2027: שלום (Hello)' },
    { type: 'paragraph', text: 'Hello (שלום)' },
    { type: 'table', headers: ['المبلغ'], rows: [['€5']] },
  );
  expect(body.match(/<w:bidi\/>/g)).toHaveLength(2);
  expect(body).toContain('<w:bidiVisual/>');
  const { 'ppt/slides/slide1.xml': slide = '' } = await deck({
    layout: 'table',
    title: 'الميزانية',
    headers: ['البند', 'المبلغ'],
    rows: [['Rent', '€5']],
  });
  expect(boxes(slide)).toContainEqual([11.88, 1.48, 0.75, 0.05]); // the mark below the title
  expect(slide).toMatch(/المبلغ.*البند.*€5.*Rent/s);
});

test('the letters of a table shrink until it stays on its slide', async () => {
  const table = (cell: string) =>
    deck({ layout: 'table', title: 'T', headers: [...'abcd'], rows: [Array(4).fill(cell)] });
  const sizeIn = async (cell: string) =>
    Number(/<a:tbl>.*?sz="(\d+)"/s.exec((await table(cell))['ppt/slides/slide1.xml'] ?? '')?.[1]);
  expect(await sizeIn('short')).toBe(1_800);
  expect(await sizeIn('報'.repeat(20))).toBeLessThan(1_600);
});

const deck = (...slides: SlideSchema[]) => partsOf({ format: 'pptx', title: awkward, slides });
/** In inches: left, top, width, height. */
const boxes = (slide = '') =>
  [...slide.matchAll(/<a:off x="(\d+)" y="(\d+)"\/>\s*<a:ext cx="(\d+)" cy="(\d+)"/g)].map(([, ...box]) =>
    box.map((length) => Math.round(Number(length) / 9_144) / 100),
  );

test('a deck has every layout, at its place', async () => {
  const notes = 'Say <hello>.\nThen begin.';
  const short = ['One', 'Two', 'Three'];
  const parts = await deck(
    { layout: 'title', title: awkward, subtitle: 'Soon', notes },
    { layout: 'text', title: 'Text', paragraphs: [...short, '報'.repeat(80)] },
    { layout: 'metrics', title: 'Metrics', items: short.slice(1).map((label) => ({ label, value: '9 %' })) },
    { layout: 'columns', title: 'Columns', columns: short.map((heading) => ({ heading, items: [...short, 'Four'] })) },
    { layout: 'table', title: 'Table', headers: ['a', 'b', 'c'], rows: [short, ['', awkward, '']] },
    { layout: 'image', title: 'Image', image: picture(600, 300) },
    { layout: 'image', title: 'Image', image: picture(600, 300), caption: 'Two cats' },
  );
  const [title, text, metrics, columns, table, image, captioned] = Array.from(
    { length: 7 },
    (_, index) => parts[`ppt/slides/slide${index + 1}.xml`] ?? '',
  );
  expect(boxes(title)).toContainEqual([0.95, 4.3, 11.35, 1.55]);
  expect(parts['ppt/notesSlides/notesSlide1.xml']).toMatch(/&lt;hello&gt;\.<\/a:t>.*<a:br\/>.*<a:t>Then begin/);
  expect(boxes(text)).toContainEqual([0.7, 5.5, 11.9, 1.05]); // the fourth card
  expect(text?.match(/fontScale="\d+"/g)).toHaveLength(1); // only the long paragraph shrinks
  expect(boxes(metrics)).toContainEqual([6.76, 2.05, 5.84, 3.55]);
  for (const slide of [columns, table]) {
    const ids = [...(slide?.matchAll(/<p:cNvPr id="(\d+)"/g) ?? [])].map(([, id]) => id);
    expect(new Set(ids).size).toBe(ids.length);
  }
  expect(table?.match(/<a:gridCol w="3627120"/g)).toHaveLength(3); // 11.9 inches in three parts
  expect(boxes(image)).toContainEqual([1.85, 1.75, 9.6, 4.8]);
  expect(boxes(captioned)).toContainEqual([2.6, 1.75, 8.1, 4.05]);
});

test('PowerPoint finds a theme for each master, in the order of the schema, and a layout for each number', async () => {
  const parts = await deck({ layout: 'title', title: 'Plan' }, { layout: 'title', title: 'Notes', notes: 'One\n' });
  expect(parts['ppt/presentation.xml']).toMatch(/<\/p:sldMasterIdLst><p:notesMasterIdLst>.*<p:sldIdLst>.*"9144000"/);
  const themes = ['slideMaster', 'notesMaster'].map(
    (master) => /theme\d\.xml/.exec(parts[`ppt/${master}s/_rels/${master}1.xml.rels`] ?? '')?.[0],
  );
  expect(themes).toEqual(['theme1.xml', 'theme2.xml']);
  expect(parts['[Content_Types].xml']).toContain('/ppt/theme/theme2.xml');
  expect(parts['ppt/theme/theme2.xml']).toBe(parts['ppt/theme/theme1.xml']);
  // The highest number stands for «no layout»; a run of text needs a text.
  expect(Object.values(parts).join('')).not.toMatch(/4294967295|<a:t><\/a:t>/);
});

test('a picture that is none of its format ends the work', async () => {
  const blocks = [{ type: 'image' as const, ...picture(100, 100), format: 'jpg' as const }];
  const making = generateOfficeDocument({ format: 'docx', title: 'Cats', blocks });
  await expect(making).rejects.toThrow('Image bytes do not match the declared PNG/JPEG format.');
});

test('a package loses the declarations of parts that it does not have, and nothing else', () => {
  const type = 'application/vnd.openxmlformats-officedocument.presentationml.slideMaster+xml';
  const master = (number: number) =>
    `<Override PartName="/ppt/slideMasters/slideMaster${number}.xml" ContentType="${type}"/>`;
  const packed = (types: string) =>
    zipSync({ '[Content_Types].xml': strToU8(types), 'ppt/slideMasters/slideMaster1.xml': strToU8('<a/>') });
  const whole = packed(master(1));
  expect(normalizePptxContentTypes(whole)).toBe(whole);
  const mended = unzipSync(normalizePptxContentTypes(packed(master(1) + master(2))));
  expect(strFromU8(mended['[Content_Types].xml'] ?? new Uint8Array())).toBe(master(1));
});
