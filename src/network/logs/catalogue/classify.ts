import { LIBRARY_VERSION, PATTERNS } from './built-in-patterns.js';
import type { Attributes, Pattern } from './pattern.js';

/** What the rules look at. */
export interface Classifiable {
  readonly parseState: 'parsed' | 'invalid';
  /** The switch from which the message comes. Absent for the service's own. */
  readonly embeddedSource?: string | undefined;
  readonly message: string;
  /** The message behind its program's name, where the two came apart. Tried where no rule fits the message alone. */
  readonly taggedMessage?: string | undefined;
}

export interface Classification {
  /** "partial": of the right form, with values that are not. "ambiguous": of several forms. */
  readonly classification: 'matched' | 'partial' | 'unmatched' | 'ambiguous';
  /** The version of the rules that were in force. */
  readonly libraryVersion: string;
  readonly ruleMatches: readonly { readonly id: string; readonly version: number }[];
  readonly eventType?: string;
  readonly attributes: Attributes;
  readonly tags: readonly string[];
  readonly issues: readonly string[];
}

/**
 * Tries every rule: none goes before another, and two that match say that the rules are at fault. The result is laid over
 * the event, whose message becomes the one that matched.
 */
export function classify(
  event: Classifiable,
  rules: readonly Pattern[] = PATTERNS,
  libraryVersion = LIBRARY_VERSION,
): Classification & { readonly message: string } {
  const result = { message: event.message, libraryVersion, ...unmatched };
  if (event.parseState !== 'parsed') return result;
  const { message, matches } = matchesOf(event, rules);
  const [first, second] = matches;
  if (!first) return result;

  const matched = { ...result, message, ruleMatches: matches.map(({ rule: { id, version } }) => ({ id, version })) };
  if (second) return { ...matched, classification: 'ambiguous', issues: ['multiple-pattern-matches'] };
  const { rule, match } = first;
  const captured = { ...match.groups };
  const extracted = rule.extract?.(captured);
  return {
    ...matched,
    eventType: rule.eventType,
    tags: rule.tags,
    attributes: { ...captured, ...rule.attributes, ...extracted },
    ...(extracted === null
      ? { classification: 'partial', issues: ['invalid-or-incomplete-parameters'] }
      : { classification: 'matched' }),
  };
}

const unmatched = {
  classification: 'unmatched',
  ruleMatches: [],
  attributes: {},
  tags: [],
  issues: [],
} as const satisfies Partial<Classification>;

function matchesOf({ embeddedSource, message, taggedMessage }: Classifiable, rules: readonly Pattern[]) {
  const dialect = embeddedSource ? 'switch-syslog' : 'vopra';
  const matching = (message: string) =>
    rules.flatMap((rule) => {
      const match = rule.source === dialect ? rule.regex.exec(message) : null;
      return match ? [{ rule, match }] : [];
    });
  const matches = matching(message);
  if (matches.length > 0 || taggedMessage === undefined) return { message, matches };
  return { message: taggedMessage, matches: matching(taggedMessage) };
}
