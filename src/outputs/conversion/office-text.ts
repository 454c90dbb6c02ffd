import { XMLParser } from 'fast-xml-parser';
import { type Entry, fromBufferPromise, type ZipFile } from 'yauzl';

const parts = {
  docx: /^word\/(document|header\d+|footer\d+)\.xml$/,
  pptx: /^ppt\/(slides\/slide|notesSlides\/notesSlide)\d+\.xml$/,
  xlsx: /^xl\/(sharedStrings|workbook|worksheets\/sheet\d+)\.xml$/,
} as const;
const MAX_PARTS = 200;
const MAX_XML_BYTES = 4 * 1024 * 1024;

/** With 2 before 10. */
const natural = new Intl.Collator('en', { numeric: true });

/** The text of a Word document or a deck, and the XML of a workbook, whose cells mean nothing without it. */
export async function officeText(format: keyof typeof parts, bytes: Uint8Array): Promise<string> {
  const file = await fromBufferPromise(Buffer.from(bytes), { lazyEntries: true });
  const entries: Entry[] = [];
  for await (const entry of file.eachEntry()) if (parts[format].test(entry.fileName)) entries.push(entry);
  if (entries.length < 1 || entries.length > MAX_PARTS) {
    throw new Error('This Office file has no readable content or too many sections.');
  }
  entries.sort((left, right) => natural.compare(left.fileName, right.fileName));

  const texts: string[] = [];
  let room = MAX_XML_BYTES;
  for (const entry of entries) {
    const xml = await inflated(file, entry, room);
    room -= xml.length;
    const text = xml.toString('utf8');
    texts.push(`\n${entry.fileName}\n${format === 'xlsx' ? text : textOf(text)}`);
  }
  return texts.join('');
}

async function inflated(file: ZipFile, entry: Entry, maxBytes: number): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let bytes = 0;
  for await (const chunk of await file.openReadStreamPromise(entry)) {
    bytes += chunk.length;
    if (bytes > maxBytes) throw new Error('Office XML exceeds the conversion limit.');
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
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
