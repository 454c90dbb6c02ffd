import type { Classifiable, Classification } from '../catalogue/classify.js';

/** One line of a log, or one record of the vopra service. */
export interface LoggedEvent {
  /** The source, ":line:" and the line. */
  readonly id: string;
  /** Where the event stands in its source, from 1 on. */
  readonly line: number;
  /** The text as it came. */
  readonly raw: string;
  /** What the rules are tried on. */
  readonly message: string;
  readonly taggedMessage?: string | undefined;
  readonly parseState: 'parsed' | 'invalid';
  /** 0 is the most severe. */
  readonly severity?: number | undefined;
  readonly priority?: number | undefined;
  /** The program that speaks. */
  readonly app?: string | undefined;
  readonly hostname?: string | undefined;
  /** The switch whose message the service passes on, with the time that the switch gives, offset included. */
  readonly embeddedSource?: string | undefined;
  readonly embeddedTimestamp?: string | undefined;
  /** The time of the log itself, which as a rule lacks year and zone. */
  readonly timestampText?: string | undefined;
  /** The time that the vopra service made of `timestampText`. */
  readonly upstreamTimestampText?: string | undefined;
}

export type SyslogEvent = LoggedEvent & Classification;

/** The event as it came, whichever rule has matched it since. */
export function unjudged({ app = '', taggedMessage, ...event }: SyslogEvent): Classifiable {
  if (taggedMessage === undefined) return event;
  return { ...event, taggedMessage, message: taggedMessage.slice(`${app}: `.length) };
}

/** What a parser finds in a line. The rest is the same for all. */
export type ParsedLine = Omit<LoggedEvent, 'id' | 'line'>;

export const eventIdOf = (sourceId: string, line: number): string => `${sourceId}:line:${line}`;

/** The line that an event's id ends with; undefined when it doesn't. */
export function lineOf(eventId: string): number | undefined {
  const [, digits] = /:line:([1-9]\d*)$/.exec(eventId) ?? [];
  const line = Number(digits);
  return Number.isSafeInteger(line) ? line : undefined;
}
