import type { SlideSchema } from '../../contracts/outputs/office-document.js';
import { eastAsianFont } from './look.js';
import { decodeOfficeImage } from './office-image.js';
import { fittingScale, palette, placed, type SlideCanvas } from './slide-canvas.js';

type SlideOf<Layout extends SlideSchema['layout']> = Extract<SlideSchema, { layout: Layout }>;

/** The area below the header, from its left edge. */
const LEFT = 0.7;
const WIDTH = 11.9;

type Layouts = { readonly [Layout in SlideSchema['layout']]: (canvas: SlideCanvas, slide: SlideOf<Layout>) => void };

const layouts: Layouts = {
  title: drawTitle,
  text: drawText,
  metrics: drawMetrics,
  columns: drawColumns,
  table: drawTable,
  image: drawImage,
};

export function drawSlide<Layout extends SlideSchema['layout']>(canvas: SlideCanvas, slide: SlideOf<Layout>): void {
  if (slide.layout !== 'title') drawHeader(canvas, slide.title);
  layouts[slide.layout as Layout](canvas, slide);
}

function drawTitle(canvas: SlideCanvas, { title, subtitle }: SlideOf<'title'>): void {
  canvas.rectangle([0, 0, 13.333, 6.75], 'pale');
  canvas.rectangle([0, 0, 0.38, 6.75], 'navy');
  canvas.rectangle([0.95, 1.12, 1.15, 0.08], 'navy');
  canvas.text(title, [0.95, 1.65, 11.35, 2.05], { size: 40, bold: true, colour: 'navy' });
  canvas.rectangle([0.95, 4, 11.35, 0.015], 'rule');
  if (subtitle) canvas.text(subtitle, [0.95, 4.3, 11.35, 1.55], { size: 23, colour: 'muted', valign: 'top' });
}

function drawHeader(canvas: SlideCanvas, title: string): void {
  canvas.rectangle([0, 0, 13.333, 0.09], 'navy');
  canvas.text(title, [LEFT, 0.35, WIDTH, 1.05], { size: 30, bold: true, colour: 'navy' });
  canvas.rectangle([LEFT, 1.5, WIDTH, 0.015], 'rule');
  canvas.rectangle([LEFT, 1.48, 0.75, 0.05], 'navy');
}

/** The share of each of `count` parts that stand `gap` apart. */
const share = (whole: number, count: number, gap: number): number => (whole - gap * (count - 1)) / count;

function drawText(canvas: SlideCanvas, { paragraphs }: SlideOf<'text'>): void {
  const gap = 0.18;
  const height = Math.min(1.42, share(4.72, paragraphs.length, gap));
  for (const [index, paragraph] of paragraphs.entries()) {
    const y = 1.82 + index * (height + gap);
    const number = String(index + 1).padStart(2, '0');
    canvas.rectangle([LEFT, y, WIDTH, height], 'pale');
    canvas.rectangle([LEFT, y, 0.055, height], 'navy');
    canvas.text(number, [0.95, y + 0.12, 0.55, height - 0.24], { size: 17, bold: true, colour: 'navy' });
    canvas.text(paragraph, [1.72, y + 0.1, 10.55, height - 0.2], { size: 23 });
  }
}

function drawMetrics(canvas: SlideCanvas, { items, summary }: SlideOf<'metrics'>): void {
  const gap = 0.22;
  const width = share(WIDTH, items.length, gap);
  const valueSize = items.length === 2 ? 44 : 32;
  for (const [index, { label, value, detail }] of items.entries()) {
    const x = LEFT + index * (width + gap);
    const inside = width - 0.44;
    canvas.rectangle([x, 2.05, width, 3.55], 'pale');
    canvas.rectangle([x, 2.05, width, 0.07], 'navy');
    canvas.text(label, [x + 0.22, 2.35, inside, 0.85], { size: 20, bold: true, colour: 'muted' });
    canvas.text(value, [x + 0.22, 3.28, inside, 1.18], { size: valueSize, bold: true, colour: 'navy' });
    if (detail) canvas.text(detail, [x + 0.22, 4.6, inside, 0.8], { size: 16, colour: 'muted' });
  }
  if (summary) canvas.text(summary, [0.85, 5.85, 11.6, 0.78], { size: 20, colour: 'navy' });
}

function drawColumns(canvas: SlideCanvas, { columns }: SlideOf<'columns'>): void {
  const gap = 0.25;
  const width = share(WIDTH, columns.length, gap);
  for (const [index, { heading, items }] of columns.entries()) {
    const x = LEFT + index * (width + gap);
    canvas.rectangle([x, 1.82, width, 4.8], 'pale');
    canvas.rectangle([x, 1.82, width, 1.03], 'navy');
    canvas.text(heading, [x + 0.22, 1.95, width - 0.44, 0.76], { size: 22, bold: true, colour: 'white' });
    for (const [row, item] of items.entries()) {
      const y = 3 + row * 0.87;
      canvas.rectangle([x + 0.23, y + 0.25, 0.06, 0.06], 'navy');
      canvas.text(item, [x + 0.43, y, width - 0.65, 0.76], { size: 18 });
    }
  }
}

function drawTable(canvas: SlideCanvas, { headers, rows }: SlideOf<'table'>): void {
  const size = 18;
  const rowHeight = 0.78;
  const [top, side] = [0.1, 0.16];
  const columnWidth = WIDTH / headers.length;
  const room = [0, 0, columnWidth - 2 * side, rowHeight - 2 * top] as const;
  const scale = Math.min(...[headers, ...rows].flat().map((text) => fittingScale(text, room, size)));
  const inOrder = <Cell>(cells: readonly Cell[]) => (canvas.isMirrored ? cells.toReversed() : [...cells]);
  const row = (cells: readonly string[], look: object) =>
    inOrder(cells).map((text) => ({ text, options: { ...canvas.directionOf(text), ...look } }));
  const header = { bold: true, color: palette.white, fill: { color: palette.navy } };
  const stripes = [palette.white, palette.pale];
  const table = [
    row(headers, header),
    ...rows.map((cells, index) => row(cells, { fill: { color: stripes[index % 2] } })),
  ];
  canvas.slide.addTable(table, {
    ...placed([LEFT, 1.82, WIDTH, rowHeight * table.length]),
    // One number for all columns would draw the table narrower than it is.
    colW: headers.map(() => columnWidth),
    rowH: table.map(() => rowHeight),
    fontFace: eastAsianFont,
    fontSize: Math.floor(size * scale),
    color: palette.ink,
    margin: [top, side, top, side],
    border: { type: 'solid', pt: 0.5, color: palette.rule },
    valign: 'middle',
    autoPage: false,
  });
}

function drawImage(canvas: SlideCanvas, { image, caption }: SlideOf<'image'>): void {
  const boxHeight = caption ? 4.05 : 4.8;
  const scale = Math.min(WIDTH / image.width, boxHeight / image.height);
  const [width, height] = [image.width * scale, image.height * scale];
  const type = image.format === 'png' ? 'image/png' : 'image/jpeg';
  canvas.slide.addImage({
    ...placed([LEFT + (WIDTH - width) / 2, 1.75 + (boxHeight - height) / 2, width, height]),
    data: `${type};base64,${decodeOfficeImage(image).toString('base64')}`,
    altText: image.alt,
  });
  if (caption) canvas.text(caption, [LEFT, 5.95, WIDTH, 0.75], { size: 18, colour: 'muted', align: 'center' });
}
