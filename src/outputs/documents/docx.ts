import {
  AlignmentType,
  CarriageReturn,
  Document,
  HeadingLevel,
  ImageRun,
  type IParagraphStylePropertiesOptions,
  LineRuleType,
  Packer,
  Paragraph,
  Tab,
  Table,
  TableCell,
  TableRow,
  TextRun,
  WidthType,
} from 'docx';
import type { DocxDocumentSchema } from '../../contracts/outputs/office-document.js';
import { visualWidth } from '../../contracts/reports/diagnostics/warnings.js';
import { author, eastAsianFont } from './look.js';
import { decodeOfficeImage } from './office-image.js';

type Block = DocxDocumentSchema['blocks'][number];
type BlockOf<Type extends Block['type']> = Extract<Block, { type: Type }>;

const font = { ascii: 'Arial', hAnsi: 'Arial', cs: 'Arial', eastAsia: eastAsianFont };
/** Sizes of text are half points, distances twentieths of a point. */
const size = 22;
const after = 160;
/** Between the margins of the page. */
const TEXT_WIDTH = 11_906 - 2 * 1_440;
const headings = [HeadingLevel.HEADING_1, HeadingLevel.HEADING_2, HeadingLevel.HEADING_3];

export async function generateDocx({ title, blocks }: DocxDocumentSchema): Promise<Buffer> {
  const heading = (size: number, paragraph: IParagraphStylePropertiesOptions) => ({
    run: { font, size, bold: true, color: '000000' },
    paragraph: { keepNext: true, ...paragraph },
  });
  const document = new Document({
    creator: author,
    title,
    styles: {
      default: {
        document: { run: { font, size }, paragraph: { spacing: { after, line: 300, lineRule: LineRuleType.AUTO } } },
        title: heading(40, { spacing: { after: 280 } }),
        heading1: heading(30, { outlineLevel: 0 }),
        heading2: heading(26, { outlineLevel: 1 }),
        heading3: heading(24, { outlineLevel: 2 }),
      },
    },
    sections: [
      {
        properties: {
          page: {
            size: { width: 11_906, height: 16_838 },
            margin: { top: 1_440, right: 1_440, bottom: 1_440, left: 1_440 },
          },
        },
        children: [new Paragraph({ text: title, heading: HeadingLevel.TITLE }), ...blocks.flatMap(drawn)],
      },
    ],
  });
  return Packer.toBuffer(document);
}

function drawn(block: Block): (Paragraph | Table)[] {
  switch (block.type) {
    case 'paragraph':
      return [paragraph(block.text)];
    case 'heading':
      return [
        new Paragraph({ children: [new TextRun({ children: lines(block.text) })], heading: headings[block.level - 1] }),
      ];
    case 'table':
      return [table(block), new Paragraph({})];
    case 'image':
      return image(block);
  }
}

const paragraph = (text: string, bold = false) =>
  new Paragraph({ children: [new TextRun({ children: lines(text), font, size, bold })], spacing: { after } });

/** Word takes a line feed and a tab for blanks unless they are elements of their own. */
const lines = (text: string) =>
  text
    .split(/(\r\n|\r|\n|\t)/)
    .filter((part) => part !== '')
    .map((part) => (part === '\t' ? new Tab() : /^[\r\n]/.test(part) ? new CarriageReturn() : part));

function table({ headers, rows }: BlockOf<'table'>): Table {
  const row = (cells: readonly string[], isHeader: boolean) =>
    new TableRow({
      ...(isHeader && { tableHeader: true }),
      cantSplit: true,
      children: cells.map(
        (text) =>
          new TableCell({
            children: [paragraph(text, isHeader)],
            ...(isHeader && { shading: { fill: 'E8EEF5' } }),
          }),
      ),
    });
  return new Table({
    width: { size: 100, type: WidthType.PERCENTAGE },
    columnWidths: columnWidths([headers, ...rows]),
    margins: { top: 80 },
    rows: [row(headers, true), ...rows.map((cells) => row(cells, false))],
  });
}

/** Longer texts get wider columns, within reason. */
function columnWidths(rows: readonly (readonly string[])[]): number[] {
  const widths = (rows[0] ?? []).map((_, column) => {
    const longest = Math.max(...rows.map((row) => visualWidth(row[column] ?? '')));
    return Math.min(Math.max(longest, 8), 40);
  });
  const sum = widths.reduce((total, width) => total + width, 0);
  return widths.map((width) => Math.floor((TEXT_WIDTH * width) / sum));
}

function image({ caption, alt, width, height, ...picture }: BlockOf<'image'>): Paragraph[] {
  const scale = Math.min(1, 600 / width, 720 / height);
  const run = new ImageRun({
    type: picture.format,
    data: decodeOfficeImage(picture),
    transformation: { width: Math.round(width * scale), height: Math.round(height * scale) },
    altText: { title: alt, description: alt, name: alt },
  });
  const centred = (child: ImageRun | TextRun, keepNext = false) =>
    new Paragraph({ children: [child], alignment: AlignmentType.CENTER, keepNext });
  if (caption === undefined) return [centred(run)];
  return [centred(run, true), centred(new TextRun({ children: lines(caption) }))];
}
