import { findQuoteInSource } from '../citation.js';
import { buildCliHelpNavigation } from '../cli-navigation.js';
import { namesFromText, navigationNames, shortHash, sourceNavPrefix } from '../keys.js';
import { buildLeafDocuments, type ReferenceUnit } from '../leaf-documents.js';
import type { NavDocument, NavigationOptions } from '../nav-document.js';
import { splitTextOnBoundaries } from '../split-text.js';
import { extractTextFeatureSummary } from './feature-summary.js';
import { type Passage, passagesOf } from './headings.js';

export function buildTextDocumentNavigation(text: string, options: NavigationOptions = {}): NavDocument[] {
  const names = navigationNames(options, namesFromText('doc', 'Document reference', text));
  return buildCliHelpNavigation(extractTextDocuments(text, { ...options, ...names }), names);
}

/** The chapters of a manual in Markdown or plain text. */
export const extractTextDocuments = (text: string, options: NavigationOptions): NavDocument[] =>
  buildLeafDocuments(unitsOf(text, options));

function* unitsOf(text: string, { sourceId, rootId }: NavigationOptions): Iterable<ReferenceUnit> {
  const stem = sourceId ? `${sourceNavPrefix(sourceId)}-txt` : 'text-help';
  const passages = passagesOf(text);
  const summaries = familySummaries(passages);
  for (const passage of passages) {
    const { family, title, subSlug, startOffset } = passage;
    const command = `${family} ${subSlug}`;
    yield {
      idPrefix: `${stem}-${shortHash(`${command}-${startOffset}`, 14)}`,
      command,
      title,
      family,
      familySummary: summaries.get(family) ?? family,
      headerLine: `Section: ${title}`,
      rootId,
      parts: partsOf(text, passage),
    };
  }
}

/** The first summary of a family, unless a later one says more than the heading. */
function familySummaries(passages: readonly Passage[]): Map<string, string> {
  const summaries = new Map<string, string>();
  for (const { family, familySummary } of passages) {
    if (!summaries.has(family) || familySummary.includes(':')) summaries.set(family, familySummary);
  }
  return summaries;
}

function partsOf(source: string, { title, lines, startOffset }: Passage): ReferenceUnit['parts'] {
  return splitTextOnBoundaries(lines.join('\n').trim()).map(({ text, start }) => {
    const candidates = [text.slice(0, 180), text.split('\n').find((line) => line.trim())];
    const citation = findQuoteInSource(source, candidates, startOffset + start);
    const end = Math.min(source.length, citation.start + text.length);
    return {
      text: `${text}\n\nSOURCE CITATION: Raw source offset characters ${citation.start}–${end}.`,
      summary: extractTextFeatureSummary(title, text),
      citation,
    };
  });
}
