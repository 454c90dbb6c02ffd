import { strToU8, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { documentText } from './document-text.js';
import { filledForm } from './filled-form.fixture.js';
import { numberFormat } from './number-formats.js';

const packed = (parts: Record<string, string>) =>
  zipSync(Object.fromEntries(Object.entries(parts).map(([name, text]) => [name, strToU8(text)])));
const related = (...targets: string[]) =>
  `<Relationships>${targets.map((target, id) => `<Relationship Id="r${id}" Target="${target}"/>`).join('')}</Relationships>`;

const workbook = (sheet: string, more: Record<string, string> = {}) =>
  packed({
    'xl/workbook.xml':
      '<x:workbook><x:sheet name="A &amp; B" r:id="r1"/><x:sheet name="C" state="hidden" r:id="r0"/></x:workbook>',
    'xl/_rels/workbook.xml.rels': related('worksheets/sheet1.xml', '/xl/worksheets/sheet2.xml'),
    'xl/worksheets/sheet1.xml': '<worksheet/>',
    'xl/worksheets/sheet2.xml': sheet,
    'xl/sharedstrings.xml':
      '<sst><si><r><t>No</t></r><r><t>rth</t></r><rPh><t>x</t></rPh></si><si/><si><t>two_x000D_\nlines</t></si></sst>',
    'xl/styles.xml':
      '<numFmts><numFmt numFmtId="170" formatCode="[Red]0 &quot;days&quot;"/><numFmt numFmtId="171" formatCode="yyyy"/></numFmts>' +
      '<fonts><font/><font><strike/></font></fonts><cellStyleXfs><xf numFmtId="14"/></cellStyleXfs><cellXfs><xf/><xf numFmtId="14"/><xf numFmtId="170"/><xf numFmtId="171" fontId="1"/></cellXfs>',
    ...more,
  });
const dates =
  '<row r="3"><c r="A3" s="1"><v>46159</v></c><c r="B3" s="2"><v>46159</v></c><c r="C3" s="3"><v>46159.5</v></c></row>';

test.each<[what: string, file: Uint8Array, text: string]>([
  [
    'paragraphs, tables, and what stands at the edges of a page',
    packed({
      'word/document.xml':
        '<w:p><w:pPr><w:tabs><w:tab w:val="left"/></w:tabs></w:pPr><w:t>Fish &amp;</w:t><w:t xml:space="preserve"> chips</w:t><w:tab/><w:t>€5</w:t></w:p><w:p/>' +
        '<w:tbl><w:tr><w:tc><w:p><w:t>a</w:t></w:p><w:p><w:t>b</w:t></w:p></w:tc><w:tc><w:p/></w:tc><w:tc><w:p><w:t>c</w:t></w:p></w:tc></w:tr></w:tbl>' +
        '<w:p><mc:Choice><w:t>once</w:t></mc:Choice><mc:Fallback><w:t>once</w:t></mc:Fallback></w:p>',
      'word/footer1.xml': '<w:p><w:t>Page</w:t></w:p>',
      'word/styles.xml': '<w:t>no</w:t>',
    }),
    'Fish & chips\t€5\na b\t\tc\nonce\n\n[footer]\nPage',
  ],
  [
    'digits apart that belong to different numbers, and what counts no longer',
    packed({
      'word/document2.xml':
        '<w:p><w:r><w:t>1</w:t></w:r><w:r><w:rPr><w:b/></w:rPr><w:t>23</w:t></w:r><w:r><w:rPr><w:vertAlign w:val="superscript"/></w:rPr><w:t>6</w:t></w:r></w:p>' +
        '<w:p><w:r><w:rPr><w:strike/></w:rPr><w:t>299</w:t></w:r><w:r><w:rPr><w:strike w:val="0"/><w:rPrChange><w:rPr><w:strike/></w:rPr></w:rPrChange></w:rPr><w:t>199</w:t></w:r><w:r><w:rPr><w:vanish/></w:rPr><w:t>99</w:t></w:r></w:p>' +
        '<w:p><w:r><w:rPr><w:rStyle w:val="Old"/></w:rPr><w:t>8</w:t></w:r><w:r><w:rPr><w:rStyle w:val="Old"/><w:strike w:val="0"/></w:rPr><w:t> 7</w:t></w:r><w:r><w:rPr><w:rStyle w:val="Note"/></w:rPr><w:t>6</w:t></w:r></w:p>' +
        '<w:p><w:r><w:t>10</w:t><w:noBreakHyphen/><w:t>12</w:t></w:r><w:moveFrom><w:r><w:t>7</w:t></w:r></w:moveFrom></w:p>' +
        '<w:p><w:r><w:t>Total 100</w:t><w:txbxContent><w:p><w:r><w:t>25</w:t></w:r></w:p></w:txbxContent></w:r></w:p>',
      'word/styles.xml':
        '<w:style w:styleId="Old"><w:rPr><w:strike/></w:rPr></w:style><w:style w:styleId="Note"><w:rPr><w:vanish/></w:rPr></w:style>',
    }),
    '123^6\n~~299~~ 199\n~~8~~ 7\n10-12\nTotal 100\n25',
  ],
  [
    'ticks, and signs of other fonts',
    packed({
      'word/document.xml':
        '<w:p><w:sym w:font="Wingdings" w:char="F0FE"/><w:t> yes </w:t><w:sym w:font="Wingdings" w:char="F0A8"/><w:t> no, </w:t><w:sym w:font="Symbol" w:char="F0B1"/><w:t>5 </w:t>' +
        '<w:checkBox><w:default w:val="0"/><w:checked/></w:checkBox><w:checkBox><w:default w:val="0"/></w:checkBox></w:p>',
    }),
    '☑ yes ☐ no, ±5 ☒☐',
  ],
  [
    'the numbers of clauses and lists, which Word counts by itself',
    packed({
      'word/numbering.xml':
        '<w:abstractNum w:abstractNumId="1"><w:numStyleLink w:val="Clauses"/></w:abstractNum><w:abstractNum w:abstractNumId="2"><w:styleLink w:val="Clauses"/>' +
        '<w:lvl w:ilvl="0"><w:start w:val="1"/><w:numFmt w:val="upperRoman"/><w:lvlText w:val="%1."/></w:lvl>' +
        '<w:lvl w:ilvl="1"><w:start w:val="1"/><w:pStyle w:val="Clause"/><w:isLgl/><w:lvlText w:val="%1.%2"/></w:lvl></w:abstractNum>' +
        '<w:num w:numId="5"><w:abstractNumId w:val="1"/></w:num>' +
        '<w:num w:numId="6"><w:abstractNumId w:val="1"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="9"/></w:lvlOverride></w:num>',
      'word/styles.xml':
        '<w:style w:styleId="Title"><w:numPr><w:ilvl w:val="0"/><w:numId w:val="5"/></w:numPr></w:style>' +
        '<w:style w:styleId="Long"><w:basedOn w:val="Title"/></w:style><w:style w:styleId="Clause"><w:numId w:val="5"/></w:style>',
      'word/document.xml': [
        ...[
          '<w:pStyle w:val="Title"/>',
          '<w:pStyle w:val="Clause"/>',
          '<w:pStyle w:val="Clause"/><w:rPr><w:del/></w:rPr>',
        ],
        ...['<w:pStyle w:val="Clause"/>', '<w:pStyle w:val="Long"/>', '<w:pStyle w:val="Clause"/>'],
        ...['<w:pStyle w:val="Title"/><w:numId w:val="0"/>', '<w:numId w:val="6"/>', '<w:numId w:val="6"/>'],
      ]
        .map((settings) => `<w:p><w:pPr>${settings}</w:pPr><w:r><w:t>a</w:t></w:r></w:p>`)
        .join(''),
    }),
    'I. a\n1.1 a\na\n1.2 a\nII. a\n2.1 a\na\nIX. a\nX. a',
  ],
  [
    'figures below the heads of their columns',
    packed({
      'word/document.xml':
        '<w:tbl><w:tr><w:tc><w:tcPr><w:gridSpan w:val="2"/></w:tcPr><w:p><w:t>a</w:t></w:p></w:tc><w:tc><w:p><w:t>b</w:t></w:p>' +
        '<w:tbl><w:tr><w:tc><w:p/></w:tc><w:tc><w:p><w:t>inner</w:t></w:p></w:tc></w:tr></w:tbl><w:p/></w:tc><w:tc><w:p><w:t>c</w:t></w:p></w:tc></w:tr>' +
        '<w:tr><w:trPr><w:gridBefore w:val="3"/></w:trPr><w:tc><w:p><w:t>d</w:t></w:p></w:tc></w:tr></w:tbl>',
    }),
    'a\t\tb\n\tinner\n\t\t\tc\n\t\t\td',
  ],
  [
    'slides as they are shown, with their charts and notes',
    packed({
      'ppt/presentation.xml': '<p:sldId id="1" r:id="r1"/><p:sldId id="2" r:id="r0"/>',
      'ppt/_rels/presentation.xml.rels': related('slides/slide1.xml', 'slides/slide2.xml'),
      'ppt/slides/slide1.xml': '<p:sld show="0"><a:p><a:t>Last</a:t></a:p></p:sld>',
      'ppt/slides/slide2.xml': '<a:p><a:t>First</a:t></a:p><a:p><a:fld type="slidenum"><a:t>1</a:t></a:fld></a:p>',
      'ppt/slides/_rels/slide2.xml.rels': related('../charts/chart3.xml', '../notesSlides/notesSlide7.xml'),
      'ppt/charts/chart3.xml':
        '<c:title><a:p><a:t>Sales</a:t></a:p></c:title><c:ser><c:tx><c:pt idx="0"><c:v>North</c:v></c:pt></c:tx>' +
        '<c:cat><c:pt idx="0"><c:v>Q1</c:v></c:pt><c:pt idx="1"><c:v>Q2</c:v></c:pt><c:pt idx="2"><c:v>Q3</c:v></c:pt></c:cat>' +
        '<c:val><c:formatCode>0%</c:formatCode><c:pt idx="0"><c:v>0.1</c:v></c:pt><c:pt idx="2"><c:v>0.3</c:v></c:pt></c:val></c:ser>',
      'ppt/notesSlides/notesSlide7.xml': '<a:p><a:t>Say hello.</a:t></a:p>',
    }),
    'Slide 1\nFirst\nSales\nNorth: Q1 = 10%, Q3 = 30%\nNotes: Say hello.\n\nSlide 2 (hidden)\nLast',
  ],
  [
    'the cells of a workbook at their places',
    workbook(
      '<x:row r="2"><x:c r="B2" t="s"><x:v>0</x:v></x:c><x:c r="AB2"><x:v>0.30000000000000004</x:v></x:c></x:row><x:row r="3"/>' +
        '<x:row r="4"><x:c r="B4" t="b"><x:v>1</x:v></x:c><x:c r="C4"><x:f>SUM(A1:A2)</x:f></x:c><x:c r="AB4" t="s"><x:v>2</x:v></x:c></x:row>',
    ),
    'Sheet "A & B"\n\tB\tC\tAB\n2\tNorth\t\t0.3\n4\tTRUE\t=SUM(A1:A2)\ttwo lines\n\nSheet "C" (hidden)\n(empty)',
  ],
  [
    'what is hidden in a sheet, and cells that do not say their place',
    workbook(
      '<cols><col min="2" max="3" hidden="1"/></cols><row r="7" hidden="true"><c><v>1</v></c><c/><c><f t="shared" si="0"/></c></row>',
    ),
    'Sheet "A & B"\n\tA\tC (hidden)\n7 (hidden)\t1\t=…\n\nSheet "C" (hidden)\n(empty)',
  ],
  [
    'days and times as such, and not every number with letters in its format',
    workbook(dates),
    'Sheet "A & B"\n\tA\tB\tC\n3\t2026-05-17\t46159 days\t~~2026-05-17 12:00:00~~\n\nSheet "C" (hidden)\n(empty)',
  ],
  [
    'a price that counts beside the one struck out, also where the whole cell was struck out before',
    workbook('<row><c t="s" s="3"><v>0</v></c><c t="s" s="3"><v>1</v></c></row>', {
      'xl/sharedstrings.xml': '<si><r><t>45</t></r><r><rPr><b/></rPr><t> 39</t></r></si><si><t>Old</t></si>',
    }),
    'Sheet "A & B"\n\tA\tB\n1\t~~45~~ 39\t~~Old~~\n\nSheet "C" (hidden)\n(empty)',
  ],
])('gives %s', async (_what, file, text) => {
  expect(await documentText(file)).toBe(text);
});

test.each([
  ['0.0%', 0.035, '3.5%'],
  ['+0%;-0%', -0.07, '-7%'],
  ['#,##0.00\\ [$€-407];[Red]-#,##0.00\\ [$€-407]', -1234.5, '-1234.5 €'],
  ['_-* #,##0.00\\ _D_M_-', 12.5, '12.5'],
  ['0.0,,"M"', 1_234_567, '1.234567M'],
  ['00000', 1067, '01067'],
  ['0#" "##" "##" "##" "##', 612_345_678, '06 12 34 56 78'],
  ['[>=1000000]0.0,,"M";[>=1000]0,"K";0', 1_500, '1.5K'],
  ['[>=1000000]0.0,,"M";[>=1000]0,"K";0', 15, '15'],
  ['[<0]-0.0%;0%', -0.05, '-5%'],
  ['# ?/?', 0.5, '0.5'],
  ['[h]:mm', 1.604166666666667, '38:30:00'],
  ['h:mm', 1.25, '30:00:00'],
  ['h:mm', 46159.25, '2026-05-17 06:00:00'],
  ['dd/mm/yyyy', 46159, '2026-05-17'],
])('shows numbers of the format %s as people see them', (code, value, shown) => {
  expect(numberFormat(170, code)(value, false)).toBe(shown);
});

test('keeps the columns of a table in a PDF, and tells of pages without text and of what was filled in', async () => {
  expect((await documentText(filledForm))?.split('\n')).toEqual([
    'Page 1',
    expect.stringMatching(/^Pumps {10,}Jan {10,}Feb$/),
    expect.stringMatching(/^All {30,}5$/),
    expect.stringMatching(/^1 {30,}9\.50$/), // printed from the right, and twice to make it thick
    'Sum 10^6',
    '[field] amount: 1250',
    'Page 2',
    expect.stringContaining('OCR'),
  ]);
});

const compound = (text: string) =>
  Buffer.concat([Buffer.from('d0cf11e0a1b11ae1', 'hex'), Buffer.from(text, 'utf16le')]);
test.each([
  [compound('EncryptedPackage'), 'protected by a password'],
  [compound('WordDocument'), 'Save it as .docx'],
  [packed({ 'a.txt': 'a' }), 'no readable content'],
])('says why a file cannot be read, case %#', async (file, reason) => {
  await expect(documentText(file)).rejects.toThrow(reason);
});

test('reads a file in no time that was made to take long', { timeout: 10_000 }, async () => {
  const often = (text: string) => text.repeat(50_000);
  const styles = `<w:style w:styleId="a">${often('<w:strike/>')}</w:style>`;
  const body = often('<w:p><w:r><w:rStyle w:val="a"/><w:t>7</w:t></w:r></w:p>');
  expect(await documentText(packed({ 'word/document.xml': body, 'word/styles.xml': styles }))).toMatch(/^~~7~~\n/);
  const format = `<numFmt numFmtId="170" formatCode="${'[&gt;9]0;'.repeat(400)}"/>`;
  const cells = `<cellXfs>${often('<xf numFmtId="170"/>')}</cellXfs>`;
  expect(await documentText(workbook(dates, { 'xl/styles.xml': format + cells }))).toContain('46159');
});
