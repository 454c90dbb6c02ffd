import type { ParsedLine } from './event.js';

type Embedded = Pick<ParsedLine, 'message' | 'embeddedSource' | 'embeddedTimestamp'>;

/** What lies behind the name of the program that says it: a message, or that of a switch which the service passes on. */
export function embeddedMessage(app: string | undefined, text: string): Embedded | undefined {
  const [, source, rest = ''] = /^\[([^\]\s]{1,255})\] (.*)$/s.exec(text) ?? [];
  if (source === undefined) return undefined;
  const [, time, message = ''] = /^\[([^\]\s]{1,40})\] (.*)$/s.exec(rest) ?? [];
  if (time !== undefined && namesMoment(time)) return { embeddedSource: source, embeddedTimestamp: time, message };
  return app === 'syslogd' ? { embeddedSource: source, message: rest } : undefined;
}

/** Whether the time carries its offset. */
const namesMoment = (time: string): boolean =>
  /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(\.\d+)?(Z|[+-]\d\d:\d\d)$/.test(time) && !Number.isNaN(Date.parse(time));

const MAX_PRIORITY = 191;

/** The last three bits of a priority are the severity; undefined for what is no priority. */
export function fromPriority(value: unknown): Pick<ParsedLine, 'priority' | 'severity'> | undefined {
  const isPriority = typeof value === 'number' && Number.isInteger(value) && value >= 0 && value <= MAX_PRIORITY;
  return isPriority ? { priority: value, severity: value & 7 } : undefined;
}
