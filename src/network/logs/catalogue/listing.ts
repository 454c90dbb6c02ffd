import { PATTERNS } from './built-in-patterns.js';
import type { Pattern } from './pattern.js';

/** What is told of a rule. */
export interface CatalogEntry extends Pick<Pattern, 'id' | 'version' | 'source' | 'eventType' | 'description'> {
  readonly terms: readonly string[];
  readonly tags: readonly string[];
  readonly example: string;
  readonly applicability: { dialect: Pattern['source']; vendor: null; model: null; firmware: null };
  /** The attributes that its matches have. */
  readonly fields: readonly string[];
}

/** The rules that the query names, in their order; all without one. */
export function catalog(query = '', rules: readonly Pattern[] = PATTERNS): CatalogEntry[] {
  const asked = query.toLowerCase();
  return rules
    .filter(({ id, eventType, description, terms }) =>
      [id, eventType, description, ...terms].some((text) => text.toLowerCase().includes(asked)),
    )
    .map(({ id, version, source, eventType, description, terms, tags, example, ...rule }) => ({
      id,
      version,
      source,
      eventType,
      description,
      terms,
      tags,
      example,
      applicability: { dialect: source, vendor: null, model: null, firmware: null },
      fields: fieldsOf(rule),
    }));
}

function fieldsOf({ regex, attributes }: Pick<Pattern, 'regex' | 'attributes'>): string[] {
  const groups = [...regex.source.matchAll(/\(\?<([A-Za-z_]\w*)>/g)].map(([, name = '']) => name);
  return [...new Set([...groups, ...Object.keys(attributes)])];
}
