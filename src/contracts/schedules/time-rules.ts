/** When a task is due. Its first instant says at what time of day, on which weekday and at which second it comes again. */
export interface Recurrence {
  readonly firstRunAt: string;
  readonly recurrence: 'once' | 'interval' | 'daily' | 'weekly';
  readonly timeZone: string;
  /** Elapsed time, whatever clocks do: 1440 minutes are 24 hours. */
  readonly intervalMinutes: number;
}

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;

const formatters = new Map<string, Intl.DateTimeFormat>();

/** Fails for a zone that the platform does not know. */
export function formatter(timeZone: string): Intl.DateTimeFormat {
  let known = formatters.get(timeZone);
  if (!known) {
    const digits = { month: '2-digit', day: '2-digit', hour: '2-digit', minute: '2-digit' } as const;
    const parts = {
      ...digits,
      year: 'numeric',
      hourCycle: 'h23',
      calendar: 'gregory',
      numberingSystem: 'latn',
    } as const;
    known = new Intl.DateTimeFormat('en-US', { ...parts, timeZone });
    formatters.set(timeZone, known);
  }
  return known;
}

/** What a clock in the zone shows, as `2024-03-10T06:00`. */
export function localDateTime(instant: number, timeZone: string): string {
  const parts = new Map(
    formatter(timeZone)
      .formatToParts(instant)
      .map(({ type, value }) => [type, value]),
  );
  const date = [parts.get('year')?.padStart(4, '0'), parts.get('month'), parts.get('day')].join('-');
  return `${date}T${parts.get('hour')}:${parts.get('minute')}`;
}

/** Far enough around a wall time to meet every offset that can hold for it. */
const SAMPLED_HOURS = [-36, -30, -24, -18, -12, -6, 0, 6, 12, 18, 24, 30, 36];

/**
 * The first instant at which a clock in the zone shows that time. Null when it never does: the date does not exist, or the
 * clock was put forward past it.
 */
export function wallTimeInstant(wallTime: string, timeZone: string): string | null {
  const naive = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}$/.test(wallTime) ? asIfUtc(wallTime) : Number.NaN;
  if (Number.isNaN(naive)) return null;
  const samples = SAMPLED_HOURS.map((hours) => naive + hours * HOUR_MS);
  const offsets = new Set(samples.map((sample) => asIfUtc(localDateTime(sample, timeZone)) - sample));
  const candidates = [...offsets].map((offset) => naive - offset);
  const instants = candidates.filter((candidate) => localDateTime(candidate, timeZone) === wallTime);
  return instants.length > 0 ? instantText(Math.min(...instants)) : null;
}

/** The first occurrence later than `after`, or null when none is left. */
export function nextOccurrence(recurrence: Recurrence, after: number): string | null {
  const anchor = Date.parse(recurrence.firstRunAt);
  if (anchor > after) return instantText(anchor);
  switch (recurrence.recurrence) {
    case 'once':
      return null;
    case 'interval': {
      const period = recurrence.intervalMinutes * MINUTE_MS;
      return instantText(anchor + (Math.floor((after - anchor) / period) + 1) * period);
    }
    default:
      return nextCalendarOccurrence(recurrence, anchor, after);
  }
}

/** Two weeks and a day: when the clock was put forward past a weekly time, the same weekday comes once more. */
const SEARCHED_DAYS = 16;

function nextCalendarOccurrence({ recurrence, timeZone }: Recurrence, anchor: number, after: number): string {
  const [firstDate = '', timeOfDay] = localDateTime(anchor, timeZone).split('T');
  const weekday = new Date(firstDate).getUTCDay();
  const withinMinute = ((anchor % MINUTE_MS) + MINUTE_MS) % MINUTE_MS;
  const today = Date.parse(localDateTime(after, timeZone).slice(0, 10));
  for (let day = 0; day < SEARCHED_DAYS; day++) {
    const date = new Date(today + day * DAY_MS); // a date as such: no clock is put forward between two of them
    if (recurrence === 'weekly' && date.getUTCDay() !== weekday) continue;
    const minute = wallTimeInstant(`${date.toISOString().slice(0, 10)}T${timeOfDay}`, timeZone);
    const occurrence = minute === null ? Number.NaN : Date.parse(minute) + withinMinute;
    if (occurrence > after) return instantText(occurrence);
  }
  throw new Error('Could not resolve the next calendar occurrence.');
}

const asIfUtc = (wallTime: string): number => Date.parse(`${wallTime}Z`);
const instantText = (instant: number): string => new Date(instant).toISOString();
