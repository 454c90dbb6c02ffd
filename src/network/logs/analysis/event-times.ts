import { groupBy } from '../../../kernel/group.js';
import type { SyslogEvent } from './event.js';

/** What is known of an event's time, and nothing that is not. */
export type TimeRecord = Readonly<Record<string, string>>;

/** The change of the same port before this one. */
export interface StateLink {
  readonly previous: SyslogEvent;
  readonly elapsedMs: number;
}
export type StateLinks = ReadonlyMap<SyslogEvent, StateLink>;

/**
 * Joins the ups and downs of each port by the clock of its own switch. Where two happen at the same moment, nobody knows
 * which came first: neither they nor the one after them get a link.
 */
export function stateLinks(events: readonly SyslogEvent[]): StateLinks {
  const links = new Map<SyslogEvent, StateLink>();
  const changes = events.flatMap((event) => {
    const at = Date.parse(event.embeddedTimestamp ?? '');
    const isPorts = event.eventType === 'network.interface.state_changed' && event.attributes.interface;
    return isPorts && event.embeddedSource && !Number.isNaN(at) ? [{ event, at }] : [];
  });
  const portOf = ({ event }: (typeof changes)[number]) =>
    JSON.stringify([event.hostname, event.embeddedSource, event.attributes.interface]);
  for (const ofPort of groupBy(changes, portOf).values()) {
    ofPort.sort((left, right) => left.at - right.at);
    for (const [index, { event, at }] of ofPort.entries()) {
      const previous = ofPort[index - 1];
      if (!previous || previous.at === at || ofPort[index - 2]?.at === previous.at || ofPort[index + 1]?.at === at) {
        continue;
      }
      links.set(event, { previous: previous.event, elapsedMs: at - previous.at });
    }
  }
  return links;
}

/** Whether the port was in another state before. */
export const isChange = ({ attributes }: SyslogEvent, link: StateLink | undefined): link is StateLink =>
  link !== undefined && link.previous.attributes.state !== attributes.state;

/** `nameOf` gives the name by which the reader knows another event. */
export function timeOf(
  event: SyslogEvent,
  links: StateLinks,
  nameOf: (event: SyslogEvent) => string = ({ id }) => id,
): TimeRecord {
  const { embeddedTimestamp, timestampText, upstreamTimestampText } = event;
  const link = links.get(event);
  return {
    timeBasis: embeddedTimestamp ? 'embedded-explicit-offset' : 'unknown',
    ...(embeddedTimestamp && { eventTime: embeddedTimestamp }),
    ...(timestampText && { outerTimeText: timestampText }),
    ...(upstreamTimestampText && {
      upstreamTimestampText,
      upstreamTimeBasis: 'server-parsed-year-and-zone-unverified',
    }),
    ...(link && {
      previousEventId: nameOf(link.previous),
      previousState: link.previous.attributes.state ?? '',
      elapsedSeconds: String(link.elapsedMs / 1_000),
    }),
  };
}
