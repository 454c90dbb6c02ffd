import {
  AlignmentType,
  CarriageReturn,
  Document,
  HeadingLevel,
  ImageRun,
  type IParagraphOptions,
  type IParagraphStylePropertiesOptions,
  type IRunOptions,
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
import { isRightToLeft } from '../../contracts/writing-direction.js';
import { columnsOf, linesOf } from './columns.js';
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
/** In Word, whose lines of Chinese are half as high again as others. */
const LINES_OF_PAGE = 28;
const headings = [HeadingLevel.HEADING_1, HeadingLevel.HEADING_2, HeadingLevel.HEADING_3];

export async function generateDocx({ title, blocks }: DocxDocumentSchema): Promise<Buffer> {
  const look = (size: number, paragraph: IParagraphStylePropertiesOptions) => ({
    run: { font, size, bold: true, color: '000000' },
    paragraph: { keepNext: true, ...paragraph },
  });
  const document = new Document({
    creator: author,
    lastModifiedBy: author,
    title,
    styles: {
      default: {
        document: { run: { font, size }, paragraph: { spacing: { after, line: 300, lineRule: LineRuleType.AUTO } } },
        title: look(40, { spacing: { after: 280 } }),
        heading1: look(30, { outlineLevel: 0 }),
        heading2: look(26, { outlineLevel: 1 }),
        heading3: look(24, { outlineLevel: 2 }),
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
        children: [heading(title, HeadingLevel.TITLE), ...blocks.flatMap(drawn)],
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
      return [heading(block.text, headings[block.level - 1])];
    case 'table':
      return [table(block), new Paragraph({})];
    case 'image':
      return image(block);
  }
}

const paragraph = (text: string) => new Paragraph({ ...written(text, { font, size }), spacing: { after } });

const heading = (text: string, heading: IParagraphOptions['heading']) => new Paragraph({ ...written(text), heading });

/** What a paragraph needs to show a text in the direction of its writing. */
function written(text: string, look: IRunOptions = {}): IParagraphOptions {
  const isMirrored = isRightToLeft(text);
  const run = new TextRun({ ...look, children: lines(text), ...(isMirrored && { rightToLeft: true }) });
  return { children: [run], ...(isMirrored && { bidirectional: true }) };
}

/** Word takes a line feed and a tab for blanks unless they are elements of their own. */
const lines = (text: string) =>
  text
    .split(/(\r\n|\r|\n|\t)/)
    .filter((part) => part !== '')
    .map((part) => (part === '\t' ? new Tab() : /^[\r\n]/.test(part) ? new CarriageReturn() : part));

function table({ headers, rows }: BlockOf<'table'>): Table {
  const { columnWidths, scale } = columnsOf([headers, ...rows], TEXT_WIDTH);
  const isMirrored = isRightToLeft(headers.join(' '));
  const cell = (text: string, bold: boolean) =>
    new Paragraph({
      ...(isMirrored && !isRightToLeft(text) && { alignment: AlignmentType.RIGHT }),
      ...written(text, { font, size: Math.floor(size * scale), bold }),
      spacing: { after },
    });
  const linesIn = (cells: readonly string[]) =>
    Math.max(...cells.map((text, column) => linesOf(text, columnWidths[column] ?? 0)));
  const row = (cells: readonly string[], isHeader: boolean) =>
    new TableRow({
      ...(isHeader && { tableHeader: true }),
      // Of a row that must stay whole, no more is shown than one page holds below the header.
      cantSplit: linesIn(headers) + linesIn(cells) <= LINES_OF_PAGE,
      children: cells.map(
        (text) =>
          new TableCell({
            children: [cell(text, isHeader)],
            ...(isHeader && { shading: { fill: 'E8EEF5' } }),
          }),
      ),
    });
  return new Table({
    width: { size: 100, type: WidthType.PERCENTAGE },
    columnWidths,
    visuallyRightToLeft: isMirrored,
    margins: { top: 80 },
    rows: [row(headers, true), ...rows.map((cells) => row(cells, false))],
  });
}

function image({ caption, alt, width, height, ...source }: BlockOf<'image'>): Paragraph[] {
  const scale = Math.min(1, 600 / width, 720 / height);
  const run = new ImageRun({
    type: source.format,
    data: decodeOfficeImage(source),
    transformation: { width: Math.round(width * scale), height: Math.round(height * scale) },
    altText: { title: alt, description: alt, name: alt },
  });
  const alignment = AlignmentType.CENTER;
  const picture = new Paragraph({ children: [run], alignment, keepNext: caption !== undefined });
  return caption === undefined ? [picture] : [picture, new Paragraph({ ...written(caption), alignment })];
}
