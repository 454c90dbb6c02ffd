import { CatalogRuleSchema } from '../../../contracts/network/syslog-rules.js';
import { sha256 } from '../../../kernel/json.js';
import { literally } from '../../../kernel/text.js';
import { LIBRARY_VERSION, PATTERNS } from './built-in-patterns.js';
import { type Pattern, tagsOf } from './pattern.js';

const placeholder = /\{([a-z][a-z0-9_]{0,31})\}/g;
const MAX_FIELDS = 8;
const MIN_LITERAL_UNITS = 3;

/** Makes a template into a pattern that matches it alone, with one word for each field. Throws what is wrong with it. */
export function compileRule(raw: unknown): Pattern {
  const { id, source, eventType, description, template, attributes, positives } = CatalogRuleSchema.parse(raw);
  const fields = new Set<string>();
  let regex = '';
  let end = 0;
  for (const { 0: text, 1: field = '', index } of template.matchAll(placeholder)) {
    if (fields.has(field) || fields.size === MAX_FIELDS) throw new Error('Duplicate or adjacent capture fields');
    fields.add(field);
    const after = index + text.length;
    if (!isBlank(template[index - 1]) || !isBlank(template[after])) {
      throw new Error('Capture fields must be whitespace-delimited tokens');
    }
    regex += `${literally(template.slice(end, index))}(?<${field}>[^\\s]{1,160})`;
    end = after;
  }
  regex += literally(template.slice(end));
  if (template.replace(placeholder, '').trim().length < MIN_LITERAL_UNITS) {
    throw new Error('Pattern needs a literal anchor');
  }
  if (Object.keys(attributes).some((name) => fields.has(name))) {
    throw new Error('Static attributes cannot overwrite captures');
  }
  return {
    id,
    version: 1,
    source,
    eventType,
    description,
    attributes,
    regex: new RegExp(`^${regex}$`),
    terms: [],
    tags: tagsOf(eventType),
    example: positives[0]?.message ?? '',
  };
}

const isBlank = (character: string | undefined): boolean => character === undefined || /\s/.test(character);

/** The rules in force beside the active ones of the workspace. */
export const rulesInForce = (active: readonly CatalogRuleSchema[]): Pattern[] => [
  ...PATTERNS,
  ...active.map(compileRule),
];

/** Equal for equal rules in the same order. Analyses and what is saved of them carry it. */
export const catalogVersion = (active: readonly CatalogRuleSchema[]): string =>
  active.length === 0 ? LIBRARY_VERSION : `${LIBRARY_VERSION}+${sha256(JSON.stringify(active)).slice(0, 16)}`;
