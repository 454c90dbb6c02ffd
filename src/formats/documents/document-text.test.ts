import { strToU8, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { documentText } from './document-text.js';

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
    'xl/sharedStrings.xml':
      '<sst><si><r><t>No</t></r><r><t>rth</t></r><rPh><t>x</t></rPh></si><si/><si><t>two\nlines</t></si></sst>',
    'xl/styles.xml':
      '<numFmts><numFmt numFmtId="170" formatCode="[Red]0 &quot;days&quot;"/><numFmt numFmtId="171" formatCode="yyyy"/></numFmts>' +
      '<cellStyleXfs><xf numFmtId="14"/></cellStyleXfs><cellXfs><xf/><xf numFmtId="14"/><xf numFmtId="170"/><xf numFmtId="171"/></cellXfs>',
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
    'slides as they are shown, with their notes',
    packed({
      'ppt/presentation.xml': '<p:sldId id="1" r:id="r1"/><p:sldId id="2" r:id="r0"/>',
      'ppt/_rels/presentation.xml.rels': related('slides/slide1.xml', 'slides/slide2.xml'),
      'ppt/slides/slide1.xml': '<a:p><a:t>Last</a:t></a:p>',
      'ppt/slides/slide2.xml': '<a:p><a:t>First</a:t></a:p><a:p><a:fld type="slidenum"><a:t>1</a:t></a:fld></a:p>',
      'ppt/slides/_rels/slide2.xml.rels': related('../notesSlides/notesSlide7.xml'),
      'ppt/notesSlides/notesSlide7.xml': '<a:p><a:t>Say hello.</a:t></a:p>',
    }),
    'Slide 1\nFirst\nNotes: Say hello.\n\nSlide 2\nLast',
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
    'days and times as such, and not every number with letters in its format',
    workbook(dates),
    'Sheet "A & B"\n\tA\tB\tC\n3\t2026-05-17\t46159\t2026-05-17 12:00:00\n\nSheet "C" (hidden)\n(empty)',
  ],
])('gives %s', async (_what, file, text) => {
  expect(await documentText(file)).toBe(text);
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
