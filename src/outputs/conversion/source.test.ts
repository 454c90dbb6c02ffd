import { expect, test } from 'vitest';
import { drawn, pdfBomb, pdfOf, zipOf } from './files.fixture.js';
import { readReportSource } from './source.js';

const png = Buffer.from('89504e470d0a1a0a00', 'hex');
const chinese = `<</Type/Font/Subtype/Type0/BaseFont/Ming/Encoding/ETen-B5-H/DescendantFonts[<</Type/Font/Subtype/CIDFontType0
  /BaseFont/Ming/CIDSystemInfo<</Registry(Adobe)/Ordering(CNS1)/Supplement 0>>>>]>>`;
const locked = `/ID[<00><00>]/Encrypt<</Filter/Standard/V 1/R 2/P -4/O<${'12'.repeat(32)}>/U<${'34'.repeat(32)}>>>`;
const run = (text: string) => `<w:r><w:t>${text}</w:t></w:r>`;

test.each<[name: string, file: Uint8Array, text: string]>([
  ['a/prices.csv', Buffer.from('\ufeffA,B\n報告,1'), 'A,B\n報告,1'],
  ['a.ui.json', Buffer.from('{}'), '{}'],
  ['a.PDF', pdfOf(drawn('One', 'Two'), { pages: 2 }), '\nPage 1\nOne\nTwo\nPage 2\nOne\nTwo'],
  [
    'a.docx', // a bold digit and a spelling that was looked at cut a text into pieces
    zipOf({ 'word/document.xml': `<w:p>${['Fish &amp; chips: 1', '2', '50 €'].map(run).join('')}</w:p>` }),
    'Fish & chips: 1250 €',
  ],
  [
    'a.xlsx',
    zipOf({
      'xl/workbook.xml': '<sheets><sheet name="Ports" r:id="a"/></sheets>',
      'xl/_rels/workbook.xml.rels': '<Relationship Id="a" Target="worksheets/sheet1.xml"/>',
      'xl/worksheets/sheet1.xml': '<row r="1"><c r="B1"><v>17</v></c></row>',
    }),
    'Sheet "Ports"\n\tB\n1\t17',
  ],
])('%s becomes text', async (name, file, text) => {
  expect(await readReportSource(name, file)).toEqual({ name, text, images: [] });
});

test('a picture goes along as it is', async () => {
  const { images, text } = await readReportSource('a/b/cat.PNG', png);
  expect(images).toEqual([{ name: 'cat.PNG', mimeType: 'image/png', data: png.toString('base64') }]);
  expect(text).toContain('{{asset:0}}');
});

test.each<[name: string, file: () => Uint8Array, refusal: string]>([
  ['latin.txt', () => Buffer.from([0xe9, 0x20]), 'not readable UTF-8 text'],
  ['program.bin', () => Buffer.from('a\0b'), 'This binary file cannot be read as a report.'],
  ['old.doc', () => Buffer.from('d0cf11e0a1b11ae1', 'hex'), 'Save it as .docx, .xlsx or .pptx'],
  ['blank.md', () => Buffer.from(' \n'), 'No readable content was found.'],
  ['long.md', () => Buffer.from('x'.repeat(120_001)), 'exceeds the 120,000-character conversion limit'],
  ['false.png', () => Buffer.from('GIF89a'), 'Image content does not match its format'],
  ['large.png', () => Buffer.concat([png, Buffer.alloc(5 * 2 ** 20)]), 'Image exceeds 5 MiB'],
  ['scan.pdf', () => pdfOf('0 0 9 9 re f'), 'Scanned PDFs require OCR'],
  ['pages.pdf', () => pdfOf(drawn('One'), { pages: 101 }), 'PDF conversion is limited to 100 pages.'],
  [
    'long.pdf',
    () => pdfOf(drawn(...Array(38).fill('x'.repeat(80))), { pages: 40 }),
    'PDF text exceeds the conversion limit.',
  ],
  ['cut.pdf', () => pdfOf(drawn('One')).subarray(0, 60), 'Invalid PDF structure.'],
  ['locked.pdf', () => pdfOf(drawn('One'), { trailer: locked }), 'This PDF is protected by a password.'],
  ['old.pdf', () => pdfOf(drawn('\\244\\244'), { font: chinese }), 'Print it into a new PDF'],
  ['bomb.pdf', () => pdfBomb(10_000), 'too large to be read once it is unpacked'],
  ['none.docx', () => zipOf({ 'other.xml': '' }), 'no readable content or too many sections'],
  ['empty.docx', () => zipOf({ 'word/document.xml': '<w:p/>' }), 'No readable content was found.'],
  [
    'bomb.docx',
    () => zipOf({ 'word/document.xml': ' '.repeat(2 ** 26 + 1) }),
    'Office XML exceeds the conversion limit.',
  ],
  ['deep.docx', () => zipOf({ 'word/document.xml': '<a>'.repeat(1_000_000) }), 'No readable content was found.'],
])('%s is refused', async (name, file, refusal) => {
  await expect(readReportSource(name, file())).rejects.toThrow(refusal);
});
