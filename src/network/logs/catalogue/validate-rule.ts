import type { CatalogRuleSchema } from '../../../contracts/network/syslog-rules.js';
import { PATTERNS } from './built-in-patterns.js';
import { type Classifiable, classify } from './classify.js';
import type { Attributes, Pattern } from './pattern.js';
import { compileRule, rulesInForce } from './workspace-rule.js';

export interface Validation {
  readonly valid: boolean;
  readonly issues: string[];
  /** How many of the observed events the rule would match. */
  readonly matched: number;
}

/** What the rule would change: it must match its own samples and something observed, and nothing that others match. */
export function validateRule(
  rule: CatalogRuleSchema,
  active: readonly CatalogRuleSchema[],
  observed: readonly Classifiable[],
): Validation {
  const proposed = compileRule(rule);
  const inForce = rulesInForce(active);
  const matches = (event: Classifiable) => classify(event, [proposed]).classification === 'matched';
  const matched = observed.filter(matches);
  const known = [
    ...matched,
    ...PATTERNS.map(({ example, source }) => sample(example, source)),
    ...[...active, rule].flatMap(({ positives, source }) => positives.map(({ message }) => sample(message, source))),
  ];
  const issues: [hasIssue: boolean, issue: string][] = [
    [inForce.some(({ id }) => id === rule.id), 'Rule ID already exists; use a distinct variant ID'],
    ...kinshipIssues(rule, inForce),
    [
      rule.positives.some(({ message, attributes }) => !extracts(proposed, message, attributes)),
      'Positive sample or expected extraction failed',
    ],
    [
      rule.negatives.some((text) => classify(sample(text, rule.source), [proposed]).classification !== 'unmatched'),
      'Negative sample matched',
    ],
    [
      known.some((event) => matches(event) && classify(event, inForce).classification !== 'unmatched'),
      'Pattern overlaps existing classification in regression/current evidence',
    ],
    [matched.length === 0, 'No match in the inspected analysis; proposal needs observed evidence'],
  ];
  const found = issues.filter(([hasIssue]) => hasIssue).map(([, issue]) => issue);
  return { valid: found.length === 0, issues: found, matched: matched.length };
}

/** A second rule for an event type has to say so, and means the same as the first. */
function kinshipIssues(
  { extends: base, eventType, source }: CatalogRuleSchema,
  inForce: readonly Pattern[],
): [boolean, string][] {
  const relatives = inForce.filter((rule) => rule.eventType === eventType && rule.source === source);
  return base === undefined
    ? [[relatives.length > 0, 'Existing event type: declare extends instead of duplicating its semantics']]
    : [[!relatives.some(({ id }) => id === base), "Extension must preserve an existing rule's event type and source"]];
}

function extracts(pattern: Pattern, message: string, expected: Attributes): boolean {
  const { classification, attributes } = classify(sample(message, pattern.source), [pattern]);
  const names = Object.keys(attributes);
  return (
    classification === 'matched' &&
    names.length === Object.keys(expected).length &&
    names.every((name) => Object.hasOwn(expected, name) && expected[name] === attributes[name])
  );
}

const sample = (message: string, source: Pattern['source']): Classifiable => ({
  parseState: 'parsed',
  message,
  embeddedSource: source === 'switch-syslog' ? 'validation' : undefined,
});
