import { XMLParser } from 'fast-xml-parser';
import { officeParts } from '../../formats/documents/office-parts.js';

const parts = {
  docx: /^word\/(document|header\d+|footer\d+)\.xml$/,
  pptx: /^ppt\/(slides\/slide|notesSlides\/notesSlide)\d+\.xml$/,
  xlsx: /^xl\/(sharedStrings|workbook|worksheets\/sheet\d+)\.xml$/,
} as const;
const limits = { maxParts: 200, maxBytes: 4 * 1024 * 1024 };

/** The text of a Word document or a deck, and the XML of a workbook, whose cells mean nothing without it. */
export async function officeText(format: keyof typeof parts, bytes: Uint8Array): Promise<string> {
  const found = await officeParts(bytes, (name) => parts[format].test(name), limits);
  return Array.from(found, ([name, xml]) => `\n${name}\n${format === 'xlsx' ? xml : textOf(xml)}`).join('');
}

const parser = new XMLParser({
  preserveOrder: true,
  ignoreAttributes: true,
  parseTagValue: false,
  processEntities: false,
});

/** An element as the parser gives it: its content under its name. A text stands under "#text". */
type Node = Readonly<Record<string, readonly Node[] | string>>;

function textOf(xml: string): string {
  const texts: string[] = [];
  const visit = (nodes: readonly Node[]) => {
    for (const content of nodes.flatMap((node) => Object.values(node))) {
      if (typeof content !== 'string') visit(content);
      else if (content.trim()) texts.push(content.trim());
    }
  };
  visit(parser.parse(xml));
  return texts.join(' ');
}
