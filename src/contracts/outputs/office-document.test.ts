import { expect, test } from 'vitest';
import { OfficeDocumentSchema } from './office-document.js';

const docx = (...blocks: object[]) => ({ format: 'docx', title: 'Plan', blocks });
const pptx = (slide: object) => ({ format: 'pptx', title: 'Plan', slides: [{ title: 'First', ...slide }] });
const text = (more: object) => pptx({ layout: 'text', paragraphs: ['Begin'], ...more });
const picture = { format: 'png', base64: 'iVBORw0KGgo=', width: 600, height: 800, alt: 'A cat' };
const paragraph = { type: 'paragraph', text: '' };
const table = { headers: ['a', 'b'], rows: [['1', '2'], ['3']] };
const unfitCharacters = 'Text contains characters that cannot be represented in an Office XML document.';

test.each<[what: string, document: object, fault?: string]>([
  ['one empty paragraph', docx(paragraph)],
  ['a tab', docx({ type: 'paragraph', text: 'a\tb\r\n😀' })],
  ['a vertical tab', docx({ type: 'paragraph', text: 'a\vb' }), unfitCharacters],
  ['a U+FFFE', docx({ type: 'heading', level: 1, text: 'a\uFFFE' }), unfitCharacters],
  ['201 blocks', docx(...Array.from({ length: 201 }, () => paragraph)), 'Too big'],
  ['a short row', docx({ type: 'table', ...table }), 'Every row must have the same number of cells as headers.'],
  ['a picture', docx({ type: 'image', ...picture })],
  ['a broken picture', docx({ type: 'image', ...picture, base64: 'iVBORw0KGg==iVBO' }), 'Use standard base64'],
  ['a slide title of 40 Chinese characters', text({ title: '報'.repeat(40) })],
  ['a slide title of 41 characters', text({ title: 'x'.repeat(41) }), 'Use 1 to 40 characters.'],
  ['a slide title of two lines', text({ title: 'a\nb' }), 'Use a single-line slide title.'],
  [
    'a slide row that is too short',
    pptx({ layout: 'table', ...table }),
    'Every slide table row must match the headers.',
  ],
  ['a caption in a slide picture', pptx({ layout: 'image', image: { ...picture, caption: 'x' } }), 'Unrecognized key'],
  ['an unknown format', { ...docx(paragraph), format: 'xlsx' }, 'Invalid'],
])('%s: %#', (_what, document, fault) => {
  const { success, error } = OfficeDocumentSchema.safeParse(document);
  expect(success).toBe(fault === undefined);
  if (fault) expect(error?.issues.map(({ message }) => message)).toEqual([expect.stringContaining(fault)]);
});
