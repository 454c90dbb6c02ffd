import { chartText } from './chart.js';
import { ListNumbers } from './list-numbers.js';
import { officeParts, refuseCompound } from './office-parts.js';
import { paragraphsOf } from './paragraphs.js';
import { pdfText } from './pdf-text.js';
import { looksOf } from './runs.js';
import { workbookText } from './workbook.js';
import { attributeOf, tagsOf, targetsOf } from './xml.js';

const officeLimits = { maxParts: 10_000, maxBytes: 64 * 2 ** 20 };
const pdfLimits = { maxPages: 5_000, maxChars: 20_000_000 };

/**
 * What a Word, Excel, PowerPoint or PDF file says, in lines; empty when that is nothing, undefined for other files. Belongs
 * into a thread of its own.
 */
export async function documentText(bytes: Uint8Array): Promise<string | undefined> {
  refuseCompound(bytes);
  const start = Buffer.from(bytes.subarray(0, 5)).toString('latin1');
  if (start === '%PDF-') return (await pdfText(bytes, pdfLimits)).trim();
  return start.startsWith('PK') ? officeText(bytes) : undefined;
}

/** `documentText` for a file that can only be one of Office. */
export async function officeText(bytes: Uint8Array): Promise<string> {
  const parts = await officeParts(bytes, (name) => /^(word|xl|ppt)\/.*\.(xml|rels)$/.test(name), officeLimits);
  if (parts.has('xl/workbook.xml')) return workbookText(parts);
  return parts.has('ppt/presentation.xml') ? deckText(parts) : wordText(parts);
}

/** Beside the document itself, what stands at the edges of its pages and in its charts and diagrams. */
function wordText(parts: ReadonlyMap<string, string>): string {
  const main = [...parts.keys()].find((name) => /^word\/document\d*\.xml$/.test(name)) ?? ''; // Word on the web adds a number
  const styles = parts.get('word/styles.xml');
  const looks = looksOf(styles);
  const body = paragraphsOf(parts.get(main) ?? '', new ListNumbers(parts.get('word/numbering.xml'), styles), looks);
  const others = Array.from(parts).flatMap(([name, xml]) => {
    const [, kind] = /^word\/(header|footer|footnotes|endnotes|comments)\d*\.xml$/.exec(name) ?? [];
    const text = kind ? paragraphsOf(xml, undefined, looks) : drawnText(name, xml);
    return text ? [`[${kind ?? 'figure'}]\n${text}`] : [];
  });
  return [body, ...others].join('\n\n');
}

/** Charts and diagrams are parts of their own. */
const drawnText = (name: string, xml: string): string =>
  /\/charts\/chart\d*\.xml$/.test(name)
    ? chartText(xml)
    : /\/diagrams\/data\d*\.xml$/.test(name)
      ? paragraphsOf(xml)
      : '';

/** The slides in the order in which they are shown, each with its notes. */
function deckText(parts: ReadonlyMap<string, string>): string {
  const targets = targetsOf(parts.get('ppt/_rels/presentation.xml.rels'), 'ppt');
  const slides = Array.from(tagsOf(parts.get('ppt/presentation.xml') ?? ''))
    .filter(({ name }) => name === 'sldId')
    .flatMap((tag) => targets.get(attributeOf(tag, '\\w+:id') ?? '') ?? []);
  return slides
    .map((slide, index) => {
      const xml = parts.get(slide) ?? '';
      const isHidden = /<(?:\w+:)?sld\b[^>]*\sshow="(?:0|false)"/.test(xml);
      const related = targetsOf(parts.get(slide.replace(/([^/]+)$/, '_rels/$1.rels')), 'ppt/slides');
      const figures = [...related.values()].map((target) => drawnText(target, parts.get(target) ?? ''));
      const notes = [...related.values()].find((target) => target.includes('notesSlide'));
      const said = notes && paragraphsOf(parts.get(notes) ?? '');
      const title = `Slide ${index + 1}${isHidden ? ' (hidden)' : ''}`;
      return [title, paragraphsOf(xml), ...figures, said && `Notes: ${said}`].filter(Boolean).join('\n');
    })
    .join('\n\n');
}
