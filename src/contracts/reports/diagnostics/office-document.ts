import type { DocxDocumentSchema, OfficeDocumentSchema, PptxDocumentSchema } from '../../outputs/office-document.js';
import type { OutputDiagnosticsSchema } from '../../outputs/output-result.js';
import { clip, finalize, visualWidth } from './warnings.js';

type Slide = PptxDocumentSchema['slides'][number];
type SlideOf<Layout extends Slide['layout']> = Extract<Slide, { layout: Layout }>;

const MAX_TITLE_WIDTH = 48;

export const diagnoseOfficeDocument = (document: OfficeDocumentSchema): OutputDiagnosticsSchema =>
  finalize(document.format === 'pptx' ? deckWarnings(document) : documentWarnings(document));

const isWider = (limit: number) => (text: string) => visualWidth(text) > limit;
const quoted = (text: string, limit: number) => `"${clip(text)}" (${visualWidth(text)} > ${limit} visual width)`;

function* deckWarnings({ slides }: PptxDocumentSchema): Iterable<string> {
  const [long, ...others] = [...slides.entries()].filter(([, { title }]) => isWider(MAX_TITLE_WIDTH)(title));
  if (long && others.length === 0) {
    const [index, { title }] = long;
    yield `Slide ${index + 1}: title visual width (${visualWidth(title)} > ${MAX_TITLE_WIDTH}) wraps to 2 lines; shorten the headline for cleaner slide hierarchy.`;
  } else if (long) {
    const list = [long, ...others].map(([index]) => index + 1).join(', ');
    yield `Slides ${list}: title visual width (> ${MAX_TITLE_WIDTH}) wraps to 2 lines; shorten headlines for cleaner slide hierarchy.`;
  }
  for (const [index, slide] of slides.entries()) {
    for (const warning of slideWarnings(slide)) yield `Slide ${index + 1} (${slide.layout}): ${warning}`;
  }
  const content = slides.filter(({ layout }) => layout !== 'title');
  if (content.length >= 3 && content.every(({ layout }) => layout === 'text')) {
    yield `Deck layout monotony: all ${content.length} content slides use the 'text' layout; mix in 'metrics', 'columns', or 'table' slides for visual variety.`;
  }
}

function slideWarnings(slide: Slide): Iterable<string> {
  switch (slide.layout) {
    case 'metrics':
      return metricsWarnings(slide);
    case 'columns':
      return columnsWarnings(slide);
    case 'table':
      return tableWarnings(slide);
    case 'text':
      return textWarnings(slide);
    default:
      return [];
  }
}

function* metricsWarnings({ items }: SlideOf<'metrics'>): Iterable<string> {
  const limit = items.length === 4 ? 12 : 16;
  const value = items.map((item) => item.value).find(isWider(limit));
  if (value === undefined) return;
  yield `KPI value ${quoted(value, limit)} wraps inside the card; keep hero numbers concise and move qualifiers to detail.`;
}

function* columnsWarnings({ columns }: SlideOf<'columns'>): Iterable<string> {
  const isDense = ({ items }: (typeof columns)[number]) =>
    items.some(isWider(56)) || (items.length === 4 && isWider(160)(items.join('')));
  if (columns.length === 3 && columns.some(isDense)) {
    yield '3-column cards contain dense bullet text that crowds card height; tighten bullets or use 2 columns.';
  }
}

function* tableWarnings({ headers, rows }: SlideOf<'table'>): Iterable<string> {
  const limit = headers.length >= 4 ? 26 : 36;
  const cell = rows.flat().find(isWider(limit));
  if (cell !== undefined) {
    yield `cell ${quoted(cell, limit)} wraps tall in a ${headers.length}-column slide; abbreviate cell values.`;
  }
  if (rows.length === 1) {
    yield '1-row table has low visual density on a full slide; add comparison rows or use metrics/columns.';
  }
}

function* textWarnings({ paragraphs }: SlideOf<'text'>): Iterable<string> {
  const long = paragraphs.find(isWider(110));
  if (long !== undefined) {
    yield `paragraph (${visualWidth(long)} > 110 visual width) is dense for a slide; split into concise points or columns.`;
  }
  if (paragraphs.length === 1 && !paragraphs.some(isWider(15))) {
    yield 'slide has sparse content (1 short line); expand key takeaways or combine with an adjacent slide.';
  }
}

function* documentWarnings({ blocks }: DocxDocumentSchema): Iterable<string> {
  const headings = blocks.filter((block) => block.type === 'heading');
  const paragraphs = blocks.flatMap((block) => (block.type === 'paragraph' ? [block.text] : []));
  if (headings.length === 0 && (blocks.length >= 5 || isWider(600)(paragraphs.join('')))) {
    yield `Document structure: ${blocks.length} blocks without any 'heading' block; add section headings to improve hierarchy and scannability.`;
  }
  const jump = headings.findIndex(({ level }, index) => level > (headings[index - 1]?.level ?? level) + 1);
  if (jump > 0) {
    yield `Document hierarchy: heading levels jump from H${headings[jump - 1]?.level} to H${headings[jump]?.level}; use sequential heading levels (H1 -> H2 -> H3).`;
  }
  if (paragraphs.some(isWider(500))) {
    yield 'Paragraph density: a single paragraph exceeds 500 visual width; break long walls of text into shorter paragraphs or tables.';
  }
  for (const block of blocks) {
    const cell = block.type === 'table' && block.headers.length >= 5 && block.rows.flat().find(isWider(32));
    if (!cell) continue;
    yield `Table layout: ${block.headers.length}-column portrait table has long cell text ${quoted(cell, 32)} that wraps narrowly; shorten cells or reduce columns.`;
    return;
  }
}
