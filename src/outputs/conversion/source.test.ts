import { expect, test } from 'vitest';
import { drawn, pdfBomb, pdfOf, zipOf } from './files.fixture.js';
import { readReportSource } from './source.js';

const png = Buffer.from('89504e470d0a1a0a00', 'hex');
const chinese = `<</Type/Font/Subtype/Type0/BaseFont/Ming/Encoding/ETen-B5-H/DescendantFonts[<</Type/Font/Subtype/CIDFontType0
  /BaseFont/Ming/CIDSystemInfo<</Registry(Adobe)/Ordering(CNS1)/Supplement 0>>>>]>>`;
const locked = `/ID[<00><00>]/Encrypt<</Filter/Standard/V 1/R 2/P -4/O<${'12'.repeat(32)}>/U<${'34'.repeat(32)}>>>`;
const entities = (count: number) =>
  Array.from({ length: count }, (_, level) => `<!ENTITY e${level + 1} "${`&e${level};`.repeat(10)}">`).join('');

test.each<[name: string, file: Uint8Array, text: string]>([
  ['a/prices.csv', Buffer.from('\ufeffA,B\n報告,1'), 'A,B\n報告,1'],
  ['a.ui.json', Buffer.from('{}'), '{}'],
  ['a.PDF', pdfOf(drawn('One', 'Two'), { pages: 2 }), '\nPage 1\nOne Two\nPage 2\nOne Two'],
  [
    'a.docx',
    zipOf({
      'word/document.xml': '<w:p a="no"><w:t>Fish &amp;</w:t><w:r><w:t> chips</w:t></w:r><w:t/></w:p>',
      'word/header2.xml': '<h>Two</h>',
      'word/header10.xml': '<h>Ten</h>',
      'word/styles.xml': '<s>no</s>',
    }),
    '\nword/document.xml\nFish &amp; chips\nword/header2.xml\nTwo\nword/header10.xml\nTen',
  ],
  [
    'a.pptx',
    zipOf({
      'ppt/slides/slide10.xml': '<a>Ten</a>',
      'ppt/slides/slide2.xml': '<a>Two</a>',
      'ppt/notesSlides/notesSlide3.xml': '<a>Say</a>',
    }),
    '\nppt/notesSlides/notesSlide3.xml\nSay\nppt/slides/slide2.xml\nTwo\nppt/slides/slide10.xml\nTen',
  ],
  ['a.xlsx', zipOf({ 'xl/worksheets/sheet1.xml': '<v>1</v>' }), '\nxl/worksheets/sheet1.xml\n<v>1</v>'],
  [
    'bomb.docx',
    zipOf({ 'word/document.xml': `<!DOCTYPE a [<!ENTITY e0 "ha">${entities(9)}]><a>&e9;</a>` }),
    '\nword/document.xml\n&e9;',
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
  ['empty.docx', () => zipOf({ 'word/styles.xml': '' }), 'no readable content or too many sections'],
  [
    'bomb.docx',
    () => zipOf({ 'word/document.xml': ' '.repeat(4_194_305) }),
    'Office XML exceeds the conversion limit.',
  ],
  ['deep.docx', () => zipOf({ 'word/document.xml': '<a>'.repeat(1_000_000) }), 'nested tags'],
])('%s is refused', async (name, file, refusal) => {
  await expect(readReportSource(name, file())).rejects.toThrow(refusal);
});
