import { sha256 } from '../../../kernel/json.js';
import type { SyslogEvent } from '../analysis/event.js';
import { isChange, type StateLinks } from '../analysis/event-times.js';
import type { Attributes } from '../catalogue/pattern.js';
import { sortedEntries } from '../coverage/retention-groups.js';

/** Events of one batch that say the same. */
export interface ObservationGroup {
  /** Equal for the same observation in every batch. */
  readonly groupId: string;
  readonly sourceRootId: string;
  readonly hostname: string | null;
  readonly embeddedSource: string | null;
  readonly app: string | null;
  readonly severity: number | null;
  readonly eventType: string | null;
  readonly classification: string;
  readonly libraryVersion: string;
  readonly attributes: Attributes;
  readonly count: number;
  /** How many of the events tell of a port that was in another state before. */
  readonly explicitChanges: number;
  /** The ids of the first two events. */
  readonly eventIds: readonly string[];
}

export function observationGroups(
  events: readonly SyslogEvent[],
  links: StateLinks,
  sourceRootId: string,
): ObservationGroup[] {
  const groups = new Map<string, { identity: ReturnType<typeof identityOf>; members: SyslogEvent[] }>();
  for (const event of events) {
    const identity = identityOf(event, sourceRootId);
    const key = JSON.stringify([identity, event.classification === 'matched' ? null : event.message]);
    const group = groups.get(key);
    if (group) group.members.push(event);
    else groups.set(key, { identity, members: [event] });
  }
  return [...groups].map(([key, { identity, members }]) => ({
    groupId: sha256(key),
    ...identity,
    count: members.length,
    explicitChanges: members.filter((event) => isChange(event, links.get(event))).length,
    eventIds: members.slice(0, 2).map(({ id }) => id),
  }));
}

/** Digests are made of its JSON text, so the order of the fields stays. */
const identityOf = (event: SyslogEvent, sourceRootId: string) => ({
  sourceRootId,
  hostname: event.hostname ?? null,
  embeddedSource: event.embeddedSource ?? null,
  app: event.app ?? null,
  severity: event.severity ?? null,
  eventType: event.eventType ?? null,
  classification: event.classification,
  libraryVersion: event.libraryVersion,
  attributes: Object.fromEntries(sortedEntries(event.attributes)),
});
