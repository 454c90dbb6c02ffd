import { cutText } from '../../kernel/text.js';
import { refuseLargeSkill } from '../limits.js';
import { SECTION_LINES_CHARS } from './map-document.js';
import { MAX_TITLE_CHARS, type NavDocument, type SourceCitation } from './nav-document.js';

interface UnitPart {
  readonly text: string;
  /** One line. */
  readonly summary: string;
  readonly citation: SourceCitation;
}

/** One command, endpoint or heading of a reference, with its text in parts that are small enough to read. */
export interface ReferenceUnit {
  readonly idPrefix: string;
  /** Words with single blanks between them. */
  readonly command: string;
  readonly title: string;
  readonly family: string;
  readonly familySummary: string;
  readonly headerLine?: string;
  readonly rootId?: string;
  readonly parts: readonly UnitPart[];
}

/** Tells the reader of a part where the unit begins and where the map is. */
export const partLine = (part: string, firstId: string, rootId: string, map: 'section' | 'command') =>
  `Part ${part}. ${wayBack(firstId, rootId)}${map} map.`;

export const wayBack = (firstId: string, rootId: string) => `Read ${firstId} first; return to ${rootId} for the `;

/**
 * The chapters of all units, in order. It stops where they can no longer become a skill: with more text than one holds, or
 * with more to list than its maps take.
 */
export function buildLeafDocuments(units: Iterable<ReferenceUnit>): NavDocument[] {
  const chapters: NavDocument[] = [];
  let written = 0;
  let listed = 0;
  for (const unit of units) {
    for (const chapter of chaptersOf(unit)) {
      chapters.push(chapter);
      written += chapter.content.length;
      listed += chapter.title.length + (chapter.summary?.length ?? 0);
      refuseLargeSkill(written, 1 + Math.ceil(listed / SECTION_LINES_CHARS));
    }
  }
  return chapters;
}

function* chaptersOf(unit: ReferenceUnit): Iterable<NavDocument> {
  const { idPrefix, title, command, family, familySummary, rootId = 'cli-help-index', parts } = unit;
  for (const [index, { text, summary, citation }] of parts.entries()) {
    const part = `${index + 1}/${parts.length}`;
    yield {
      id: `${idPrefix}-${index + 1}`,
      title: cutText(`${title} (${part})`, { units: MAX_TITLE_CHARS }),
      level: 'reference',
      kind: 'chapter',
      children: [],
      command,
      family,
      familySummary,
      summary,
      citation,
      content: `# ${title}\n\n${header(unit)}\n\n${partLine(part, `${idPrefix}-1`, rootId, 'section')}\n\n${text}`,
    };
  }
}

function header({ headerLine, command }: ReferenceUnit): string {
  const words = command.split(' ');
  return headerLine === undefined
    ? `Help invocation: ${JSON.stringify([...words, '--help'])}`
    : `${headerLine}\nReference unit: ${JSON.stringify(words)}`;
}
