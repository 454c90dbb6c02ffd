import { groupBy } from '../../../kernel/group.js';
import { sha256 } from '../../../kernel/json.js';
import type { Pattern } from '../catalogue/pattern.js';
import type { SyslogEvent } from './event.js';
import { templateOf } from './template.js';

/** Messages of one form that no single rule explains, for which somebody has to decide about a rule. */
export interface SyslogCandidate {
  /** Equal for the same form in every analysis. */
  readonly id: string;
  readonly source: Pattern['source'];
  readonly reason: string;
  readonly count: number;
  readonly template: string;
  readonly app: string;
  readonly reviewPriority: 'high' | 'medium' | 'low';
  readonly timeBasis: 'embedded-explicit-offset' | 'unknown';
  readonly relatedPatternIds: readonly string[];
  /** In the order of the source. */
  readonly members: readonly SyslogEvent[];
}

/** The most urgent first, then the most frequent. */
export function findCandidates(events: readonly SyslogEvent[], rules: readonly Pattern[]): SyslogCandidate[] {
  const unexplained = events.filter(
    ({ parseState, classification }) => parseState === 'parsed' && classification !== 'matched',
  );
  const formOf = ({ embeddedSource, app = '', message }: SyslogEvent) =>
    JSON.stringify([embeddedSource ? 'switch-syslog' : 'vopra', app, templateOf(message)]);
  return [...groupBy(unexplained, formOf)]
    .map(([form, members]) => candidateOf(form, members, rules))
    .sort((left, right) => rank[left.reviewPriority] - rank[right.reviewPriority] || right.count - left.count);
}

const rank = { high: 0, medium: 1, low: 2 };

function candidateOf(form: string, members: readonly SyslogEvent[], rules: readonly Pattern[]): SyslogCandidate {
  const [source, app, template] = JSON.parse(form) as [Pattern['source'], string, string];
  const severities = new Set(members.map(({ severity = 7 }) => severity));
  const matching = new Set(members.flatMap(({ ruleMatches }) => ruleMatches.map(({ id }) => id)));
  const words = template.toLowerCase();
  const akin = rules.filter(
    (rule) => rule.source === source && rule.terms.some((term) => words.includes(term.toLowerCase())),
  );
  return {
    id: `candidate-${sha256(form).slice(0, 24)}`,
    source,
    app,
    template,
    members,
    reason: members[0]?.classification ?? 'unmatched',
    count: members.length,
    reviewPriority: Math.min(...severities) <= 3 ? 'high' : severities.has(4) ? 'medium' : 'low',
    timeBasis: members.every(({ embeddedTimestamp }) => embeddedTimestamp) ? 'embedded-explicit-offset' : 'unknown',
    relatedPatternIds: matching.size > 0 ? [...matching] : akin.map(({ id }) => id),
  };
}
