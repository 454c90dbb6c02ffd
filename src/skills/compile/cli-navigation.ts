import { groupBy } from '../../kernel/group.js';
import { cutText } from '../../kernel/text.js';
import { navigationNames, shortHash } from './keys.js';
import { batchLines, entryLine, mapDocument, SECTION_LINES_CHARS, splitLongMaps } from './map-document.js';
import type { NavDocument, NavigationOptions, SourceCitation, SourceDocument } from './nav-document.js';
import { partSummary, textBelowPartLine } from './part-summary.js';

export const GAP_PREFIX = 'cli-help-gaps-';

/**
 * The whole navigation of a reference: the overview, the chapters, a map for each section, and what is missing. It serves
 * references of every kind.
 */
export function buildCliHelpNavigation(
  documents: readonly SourceDocument[],
  options: NavigationOptions = {},
): NavDocument[] {
  const defaults = { rootId: 'cli-help-index', sectionPrefix: 'section', title: 'CLI reference' };
  const { rootId, rootTitle, sectionPrefix } = navigationNames(options, defaults);
  const citation = documents.find((document) => document.citation)?.citation;

  const commands = [...groupBy(chaptersOf(documents), ({ command }) => command).values()];
  const families = groupBy(commands, ([first]) => first?.family ?? (first?.command?.split(' ')[0] || 'root'));
  const sections = sectionMaps(families, sectionPrefix, citation);
  const gaps = documents
    .filter(({ id }) => id.startsWith(GAP_PREFIX))
    .map((gap): NavDocument => ({ ...gap, level: 'reference', kind: 'navigation', children: [] }));

  const root = mapDocument({
    id: rootId,
    title: rootTitle,
    level: 'overview',
    lines: [
      ...sections.map(({ rootLine }) => rootLine),
      '',
      'Coverage gaps:',
      ...gaps.map(({ id, title }) => entryLine(id, title)),
    ],
    citation,
  });
  return splitLongMaps([root, ...commands.flat(), ...sections.map(({ map }) => map), ...gaps]);
}

function chaptersOf(documents: readonly SourceDocument[]): NavDocument[] {
  return documents.flatMap((document) => {
    const command = commandOf(document);
    if (command === undefined) return [];
    return [{ ...document, command, level: 'reference', kind: 'chapter', children: [] }];
  });
}

/** The root page of a program has the empty command; a document without any is no chapter. */
function commandOf({ command, content }: SourceDocument): string | undefined {
  if (command !== undefined) return command;
  const [, label, list] = /(Help invocation|Reference unit): (\[.*\])/.exec(content) ?? [];
  if (list === undefined) return undefined;
  const words: string[] = JSON.parse(list);
  return (label === 'Help invocation' ? words.slice(0, -1) : words).join(' ');
}

/** For each family as many maps as its chapters need, and the line by which the overview lists each. */
function sectionMaps(
  families: ReadonlyMap<string, readonly (readonly NavDocument[])[]>,
  prefix: string,
  otherwise: SourceCitation | undefined,
): { map: NavDocument; rootLine: string }[] {
  const taken = new Set<string>();
  return [...families].flatMap(([family, commands]) => {
    const chapters = commands.flat();
    const [first] = chapters;
    const summary = first?.familySummary || openingOf(textBelowPartLine(first?.content ?? '') ?? '') || family;
    const entries = chapters.map((chapter) => entryLine(chapter.id, `${chapter.title}; ${partSummary(chapter)}`));
    const batches = batchLines(entries, SECTION_LINES_CHARS);
    return batches.map((lines, index) => {
      const number = batches.length > 1 ? `${index + 1}` : '';
      const id = freeId(`${prefix}-${familyKey(family)}${number && `-${number}`}`, taken);
      const range = number
        ? `${entryTitle(lines.at(0))} … ${entryTitle(lines.at(-1))}`
        : cutText(summary, { units: 55 });
      const citation = first?.citation ?? otherwise;
      const map = mapDocument({ id, title: `${family} section ${number}`, lines, citation });
      return { map, rootLine: entryLine(id, `${family} — ${range}`) };
    });
  });
}

/** What a text says of itself. Manual pages do so below a first line that holds their name alone. */
const openingOf = (text: string): string | undefined => /^NAME\n +(.+)/m.exec(text)?.[1] ?? text.split('\n')[0];

const familyKey = (family: string): string => (/^[a-z0-9-]+$/.test(family) ? family.slice(0, 48) : shortHash(family));

/** The second section of "install" and the only one of "install-2" would have one id. */
function freeId(id: string, taken: Set<string>): string {
  let free = id;
  while (taken.has(free)) free += '-again';
  taken.add(free);
  return free;
}

const entryTitle = (line = ''): string => /: (.*?)(?:: |;|$)/s.exec(line)?.[1] ?? '';
