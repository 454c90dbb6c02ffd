import { buildCliHelpNavigation } from '../cli-navigation.js';
import { namesFromText, navigationNames, shortHash, slugKey, sourceNavPrefix } from '../keys.js';
import { buildLeafDocuments, type ReferenceUnit } from '../leaf-documents.js';
import type { NavDocument, NavigationOptions } from '../nav-document.js';
import { firstMatches, summaryLine } from '../part-summary.js';
import { splitTextOnBoundaries } from '../split-text.js';
import { listField, type Mapping, textField } from './fields.js';
import { operationPage } from './operation-page.js';
import { operationsOf } from './operations.js';
import { OpenApiReading } from './references.js';

/** `text` is what the specification was read from. */
export function buildOpenApiNavigation(
  specification: Mapping,
  text: string,
  options: NavigationOptions = {},
): NavDocument[] {
  const names = navigationNames(options, namesFromText('api', 'API reference', text));
  return buildCliHelpNavigation(extractOpenApiDocuments(specification, text, { ...options, ...names }), names);
}

/** The chapters of an interface: one or more for each operation. */
export const extractOpenApiDocuments = (
  specification: Mapping,
  text: string,
  options: NavigationOptions,
): NavDocument[] => buildLeafDocuments(unitsOf(specification, text, options));

function* unitsOf(
  specification: Mapping,
  source: string,
  { sourceId, rootId }: NavigationOptions,
): Iterable<ReferenceUnit> {
  const stem = sourceId ? `${sourceNavPrefix(sourceId)}-api` : 'api-help';
  const reading = new OpenApiReading(specification);
  const summaries = tagDescriptions(specification);
  const commands = new Set<string>();

  for (const api of operationsOf(specification)) {
    const { method, path, id, tag, summary } = api;
    const family = slugKey(tag, 'api');
    const familySummary = summaries.get(family) ?? `${tag}: ${summary}`;
    summaries.set(family, familySummary);
    const command = `${family} ${id}`;
    const title = `${method} ${path} (${id})`;
    // Some descriptions give the same id to several operations.
    const key = shortHash(commands.has(command) ? `${command} ${title}` : command, 14);
    commands.add(command);

    const { text, citation } = operationPage(reading, source, api);
    const names = summaryLine([`${method} ${path}`, id]);
    const parts = splitTextOnBoundaries(text).map((chunk) => {
      return { text: chunk.text, summary: summaryLine([names, ...featuresOf(chunk.text)]), citation };
    });
    const headerLine = `Endpoint: ${title}`;
    yield { idPrefix: `${stem}-${key}`, command, title, family, familySummary, headerLine, rootId, parts };
  }
}

/** What the description says of its tags, by the families that these give. */
function tagDescriptions(specification: Mapping): Map<string, string> {
  const descriptions = new Map<string, string>();
  for (const tag of listField(specification, 'tags') ?? []) {
    const [name, description] = [textField(tag, 'name'), textField(tag, 'description')];
    if (name !== undefined && description !== undefined) descriptions.set(slugKey(name, 'api'), description);
  }
  return descriptions;
}

/** Headings and fields that stand in a part of a page. */
const featuresOf = (chunk: string): string[] => [
  ...Array.from(chunk.matchAll(/^[A-Z][A-Z &]{2,30}$/gm), ([heading]) => heading).slice(0, 3),
  ...firstMatches(chunk, /--[\w.-]+/g, 8),
];
