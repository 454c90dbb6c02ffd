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
  for (const ofPort of groupBy(changes, ({ event }) => portOf(event)).values()) {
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

/** Names the port of an event. Many switches have one of the same name. */
export const portOf = ({ hostname, embeddedSource, attributes }: SyslogEvent): string =>
  JSON.stringify([hostname, embeddedSource, portName(attributes.interface ?? '')]);

/** The name of a port, equal for "Port8", "port 8" and "8": rules and people write it as they like. */
export const portName = (port: string): string => port.toLowerCase().replace(/^port[\s_-]*(?=\d)/, '');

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

const DAY_MS = 86_400_000;

/**
 * The moment that the event itself tells, in UTC; null when it tells none. Many a log names neither year nor zone: it is read
 * in `zone`, such as "+01:00", as the last such day before it was saved.
 */
export function happenedAt(time: TimeRecord, savedAt: string, zone: string): string | null {
  const text = (time.eventTime ?? time.upstreamTimestampText ?? time.outerTimeText ?? '').replace(',', '.');
  const at = /^[A-Z][a-z]{2} +\d/.test(text) ? readInZone(text, savedAt, zone.replace(':', '')) : Date.parse(text);
  return Number.isNaN(at) ? null : new Date(at).toISOString();
}

function readInZone(text: string, savedAt: string, zone: string): number {
  const inYear = (year: number | '') => Date.parse(`${text} ${year} GMT${zone}`);
  if (/\b\d{4}\b/.test(text)) return inYear('');
  const latest = Date.parse(savedAt) + DAY_MS; // elsewhere a new year may have begun
  const year = new Date(latest).getUTCFullYear();
  return inYear(inYear(year) > latest ? year - 1 : year);
}
