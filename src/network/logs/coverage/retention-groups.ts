import { compareUnits } from '../../../kernel/collation.js';
import { groupBy } from '../../../kernel/group.js';
import { sha256 } from '../../../kernel/json.js';
import type { SyslogEvent } from '../analysis/event.js';
import { portOf } from '../analysis/event-times.js';
import type { Attributes } from '../catalogue/pattern.js';
import type { CoverageRequirement, Requirements } from './requirements.js';

/** Events that need a judgment and are alike in all that counts for it, so that one can do for all. */
export interface RetentionGroup extends Pick<CoverageRequirement, 'mustRetain' | 'reasons'> {
  /** Equal for the same content. */
  readonly id: string;
  readonly events: readonly SyslogEvent[];
}

export function reviewGroups(events: readonly SyslogEvent[], requirements: Requirements): RetentionGroup[] {
  const required = events.flatMap((event) => {
    const requirement = requirements.get(event);
    return requirement ? [{ event, requirement }] : [];
  });
  const groups = groupBy(required, ({ event, requirement }) => signatureOf(event, requirement));
  return Array.from(groups, ([signature, members]) => ({
    id: `g${sha256(signature).slice(0, 32)}`,
    events: members.map(({ event }) => event),
    mustRetain: members.some(({ requirement }) => requirement.mustRetain),
    reasons: [...new Set(members.flatMap(({ requirement }) => requirement.reasons))],
  }));
}

function signatureOf(event: SyslogEvent, { mustRetain, reasons }: CoverageRequirement): string {
  // A loose cable takes a port down and up thousands of times, and nobody judges each of them.
  if (reasons.some((reason) => reason.startsWith('state-change'))) return `port ${portOf(event)}`;
  return JSON.stringify([
    event.parseState === 'parsed' ? null : event.id,
    event.hostname,
    event.embeddedSource,
    event.app,
    event.severity,
    event.classification,
    event.libraryVersion,
    event.ruleMatches,
    event.eventType,
    sortedEntries(event.attributes),
    event.classification === 'matched' ? null : event.message,
    mustRetain,
    [...reasons].sort(),
  ]);
}

/** Gives the same for equal attributes, in whatever order they were found. */
export const sortedEntries = (attributes: Attributes): [string, string][] =>
  Object.entries(attributes).sort((left, right) => compareUnits(left.join(), right.join()));
