import { compareUnits } from '../../../kernel/collation.js';
import { sha256 } from '../../../kernel/json.js';
import type { SyslogEvent } from '../analysis/event.js';
import type { Attributes } from '../catalogue/pattern.js';
import type { CoverageRequirement, Requirements } from './requirements.js';

/** Events that need a judgment and are alike in all that counts for it, so that one can do for all. */
export interface RetentionGroup extends Pick<CoverageRequirement, 'mustRetain' | 'reasons'> {
  /** The same for the same content. */
  readonly id: string;
  readonly events: readonly SyslogEvent[];
}

export function reviewGroups(events: readonly SyslogEvent[], requirements: Requirements): RetentionGroup[] {
  const groups = new Map<string, RetentionGroup & { readonly events: SyslogEvent[] }>();
  for (const event of events) {
    const requirement = requirements.get(event);
    if (!requirement) continue;
    const signature = signatureOf(event, requirement);
    const group = groups.get(signature);
    if (group) group.events.push(event);
    else {
      const { mustRetain, reasons } = requirement;
      groups.set(signature, { id: `g${sha256(signature).slice(0, 32)}`, events: [event], mustRetain, reasons });
    }
  }
  return [...groups.values()];
}

function signatureOf(event: SyslogEvent, { mustRetain, reasons }: CoverageRequirement): string {
  const standsAlone = event.parseState !== 'parsed' || reasons.some((reason) => reason.startsWith('state-change'));
  return JSON.stringify([
    standsAlone ? event.id : null,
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

/** The same for equal attributes, in whatever order they were found. */
export const sortedEntries = (attributes: Attributes): [string, string][] =>
  Object.entries(attributes).sort((left, right) => compareUnits(left.join(), right.join()));
