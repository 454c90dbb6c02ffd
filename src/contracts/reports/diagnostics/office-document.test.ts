import { expect, test } from 'vitest';
import { OfficeDocumentSchema } from '../../outputs/office-document.js';
import { diagnoseOfficeDocument } from './office-document.js';

const warningsOf = (document: object) =>
  diagnoseOfficeDocument(OfficeDocumentSchema.parse({ title: 'a', ...document })).warnings;

const wide = (width: number) => '中'.repeat(Math.floor(width / 2)).padEnd(Math.ceil(width / 2), 'a');
const slide = (layout: string, more: object, title = 'a') => ({ layout, title, ...more });
const points = (count = 2) => slide('text', { paragraphs: Array(count).fill('A point worth a line.') });
const metrics = (count: number, value: string) =>
  slide('metrics', { items: Array.from({ length: count }, () => ({ label: 'a', value })) });
const column = (...items: string[]) => ({ heading: 'a', items });

test.each<[what: string, slides: object[], warnings: string[]]>([
  [
    'one long title, even of the first slide',
    [slide('title', {}, wide(50))],
    ['Slide 1: title visual width (50 > 48) wraps to 2 lines; shorten the headline for cleaner slide hierarchy.'],
  ],
  [
    'several long titles come first',
    [metrics(4, '12 345 678 90'), { ...points(), title: wide(50) }, { ...points(), title: wide(52) }],
    [
      'Slides 2, 3: title visual width (> 48) wraps to 2 lines; shorten headlines for cleaner slide hierarchy.',
      'Slide 1 (metrics): KPI value "12 345 678 90" (13 > 12 visual width) wraps inside the card; keep hero numbers concise and move qualifiers to detail.',
    ],
  ],
  ['three values have more room', [metrics(3, '12 345 678 90 %')], []],
  [
    'three crowded columns',
    [slide('columns', { columns: [column('a'), column('a'), column(wide(58))] })],
    [
      'Slide 1 (columns): 3-column cards contain dense bullet text that crowds card height; tighten bullets or use 2 columns.',
    ],
  ],
  ['two may be as full', [slide('columns', { columns: [column('a'), column(...Array(4).fill(wide(42)))] })], []],
  [
    'a table of one wide row',
    [slide('table', { headers: ['a', 'b', 'c', 'd'], rows: [['a', wide(28), 'a', 'a']] })],
    [
      `Slide 1 (table): cell "${wide(28)}" (28 > 26 visual width) wraps tall in a 4-column slide; abbreviate cell values.`,
      'Slide 1 (table): 1-row table has low visual density on a full slide; add comparison rows or use metrics/columns.',
    ],
  ],
  [
    'too much text and too little',
    [slide('text', { paragraphs: [wide(112)] }), slide('text', { paragraphs: ['Fifteen columns'] })],
    [
      'Slide 1 (text): paragraph (112 > 110 visual width) is dense for a slide; split into concise points or columns.',
      'Slide 2 (text): slide has sparse content (1 short line); expand key takeaways or combine with an adjacent slide.',
    ],
  ],
  ['two slides of text', [slide('title', {}), points(), points()], []],
  [
    'three slides of text',
    [slide('title', {}), points(), points(), points()],
    [
      "Deck layout monotony: all 3 content slides use the 'text' layout; mix in 'metrics', 'columns', or 'table' slides for visual variety.",
    ],
  ],
])('a deck: %s', (_what, slides, warnings) => {
  expect(warningsOf({ format: 'pptx', slides })).toEqual(warnings);
});

const paragraph = (text = 'a') => ({ type: 'paragraph', text });
const heading = (level: number) => ({ type: 'heading', level, text: 'a' });
const table = (columns: number, cell: string) => ({
  type: 'table',
  headers: Array(columns).fill('a'),
  rows: [Array(columns).fill(cell)],
});

test.each<[what: string, blocks: object[], warnings: unknown[]]>([
  ['four blocks', Array(4).fill(paragraph()), []],
  [
    'five',
    Array(5).fill(paragraph()),
    [expect.stringMatching(/^Document structure: 5 blocks without any 'heading' block;/)],
  ],
  ['much text', [paragraph(wide(302)), paragraph(wide(302))], [expect.stringMatching(/^Document structure: 2 blocks/)]],
  ['a deep beginning', [heading(3), heading(1), heading(2)], []],
  [
    'a step left out',
    [heading(1), heading(3), heading(1), heading(3)],
    ['Document hierarchy: heading levels jump from H1 to H3; use sequential heading levels (H1 -> H2 -> H3).'],
  ],
  [
    'a wall of text',
    [heading(1), paragraph(wide(502))],
    [expect.stringMatching(/^Paragraph density: a single paragraph/)],
  ],
  ['a wide cell in a narrow table', [table(4, wide(60))], []],
  [
    'a wide cell in a wide table',
    [table(5, wide(34)), table(5, wide(36))],
    [
      `Table layout: 5-column portrait table has long cell text "${wide(34)}" (34 > 32 visual width) that wraps narrowly; shorten cells or reduce columns.`,
    ],
  ],
])('a document: %s', (_what, blocks, warnings) => {
  expect(warningsOf({ format: 'docx', blocks })).toEqual(warnings);
});
