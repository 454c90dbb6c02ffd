import type { SyslogHistoryQuerySchema } from '../../../contracts/network/syslog-history.js';
import type { Database, DatabaseValue } from '../../../kernel/database/database.js';
import { lineOf } from '../analysis/event.js';
import { happenedAt, portName } from '../analysis/event-times.js';

/** An event as saved, or as it stands for one of a batch with the same content. */
export interface HistoryRow {
  /** The time by which the rows were asked for. */
  readonly at: string;
  readonly event_id: string;
  readonly source_id: string;
  readonly saved_at: string;
  readonly collected_at: string | null;
  readonly line: number;
  readonly event_type: string | null;
  readonly classification: string;
  readonly hostname: string | null;
  readonly embedded_source: string | null;
  readonly library_version: string;
  readonly time_json: string;
  readonly attributes_json: string;
  readonly pattern_ids_json: string;
  readonly canonical_event_id: string | null;
}

/** The last row of a page, after which the next one goes on. */
export interface Place {
  readonly savedAt: string;
  readonly sourceId: string;
  readonly line: number;
}

export type Filters = Omit<SyslogHistoryQuerySchema, 'cursor' | 'limit'>;

interface Condition {
  readonly sql: string;
  readonly values: readonly DatabaseValue[];
}

const columns = `e.event_type, e.classification, e.hostname, e.embedded_source, e.library_version, e.attributes_json,
  e.pattern_ids_json, e.line`;

/** Defined by `defineReaders`. */
const HAPPENED_AT = 'happened_at(e.time_json, e.saved_at)';

/**
 * Lets events be found by the time that they tell, and by their port. A time without a zone is read in that of whoever asks:
 * when the clocks change between `since` and `until`, in that of the nearer end.
 */
export function defineReaders(database: Database, { since, until }: Pick<Filters, 'since' | 'until'>): void {
  const [first = '', last = first] = [since, until].filter((instant) => instant !== undefined);
  const middle = (Date.parse(first) + Date.parse(last)) / 2;
  database.define('happened_at', (json: string, savedAt: string) => {
    const time = JSON.parse(json);
    const at = happenedAt(time, savedAt, zoneOf(first));
    return at !== null && Date.parse(at) > middle ? happenedAt(time, savedAt, zoneOf(last)) : at;
  });
  database.define('port_name', portName);
}

const zoneOf = (instant: string): string => /[+-]\d\d:\d\d$/.exec(instant)?.[0] ?? '+00:00';

/**
 * Rows of saved batches, and those of batches with the same content, each in its own order. Read together, as one view,
 * every page would put them all in order first.
 */
const halves = {
  saved: {
    rows: `e.event_id, e.source_id, e.saved_at, e.collected_at, e.time_json, NULL AS canonical_event_id, ${columns}
      FROM structured_events e`,
    source: 'e.source_id',
    savedAt: 'e.saved_at',
    collectedAt: 'e.collected_at',
    eventTime: HAPPENED_AT,
  },
  repeated: {
    rows: `a.source_id || ':line:' || e.line AS event_id, a.source_id, a.recorded_at AS saved_at, a.collected_at,
        replace(e.time_json, e.source_id || ':line:', a.source_id || ':line:') AS time_json,
        e.event_id AS canonical_event_id, ${columns}
      FROM collection_reuses a CROSS JOIN structured_events e ON e.source_id = a.canonical_source_id`,
    source: 'a.source_id',
    savedAt: 'a.recorded_at',
    collectedAt: 'a.collected_at',
    eventTime: HAPPENED_AT,
  },
};
type Half = (typeof halves)[keyof typeof halves];

/** The latest first. */
export function historyRows(
  database: Database,
  filters: Filters,
  { after, limit }: { readonly after: Place | undefined; readonly limit: number },
): HistoryRow[] {
  const found = Object.values(halves).flatMap((half) => {
    const time = half[filters.timeField ?? 'savedAt'];
    const place = after && {
      // The first comparison is for the index.
      sql: `(${time}, ${half.source}) <= (?, ?) AND (${time}, ${half.source}, e.line) < (?, ?, ?)`,
      values: [after.savedAt, after.sourceId, after.savedAt, after.sourceId, after.line],
    };
    const { sql, values } = all([...eventConditions(half, filters), ...batchConditions(half, filters), place]);
    const order = `ORDER BY ${time} DESC, ${half.source} DESC, e.line DESC`;
    return database.all<HistoryRow>(
      `SELECT ${time} AS at, ${half.rows} WHERE ${sql} ${order} LIMIT ?`,
      ...values,
      limit,
    );
  });
  const keyOf = (row: HistoryRow) => [row.at, row.source_id, row.line] as const;
  return found.sort((left, right) => descending(keyOf(left), keyOf(right))).slice(0, limit);
}

/** How many there are in all. Repeated batches are counted by their number, not row by row. */
export function countHistory(database: Database, filters: Filters): number {
  const { saved, repeated } = halves;
  const own = all([...eventConditions(saved, filters), ...batchConditions(saved, filters)]);
  const count = `SELECT count(*) AS rows FROM structured_events e WHERE ${own.sql}`;
  const events = all(eventFilters(filters));
  const batches = all(batchConditions(repeated, filters));
  const product = `SELECT coalesce(sum(events.n * batches.n), 0) AS rows FROM
    (SELECT a.canonical_source_id AS source, count(*) AS n FROM collection_reuses a WHERE ${batches.sql} GROUP BY 1) batches
    JOIN (SELECT e.source_id AS source, count(*) AS n FROM structured_events e
      WHERE e.source_id IN (SELECT canonical_source_id FROM collection_reuses) AND ${events.sql} GROUP BY 1) events
    USING (source)`;
  const rowsIn = (sql: string, values: readonly DatabaseValue[]) =>
    database.get<{ rows: number }>(sql, ...values)?.rows ?? 0;
  return rowsIn(count, own.values) + rowsIn(product, [...batches.values, ...events.values]);
}

export const historyRow = (database: Database, eventId: string): HistoryRow | undefined =>
  historyRows(database, { eventId }, { after: undefined, limit: 1 })[0];

/** A plus sign keeps the engine from an index: it is to go through the batches in their order, and stop when it has enough. */
function eventConditions(half: Half, filters: Filters): Condition[] {
  const conditions = eventFilters(filters);
  if (half === halves.saved || conditions.length === 0) return conditions;
  const { sql, values } = all(conditions);
  // Batches that hold no such event are passed over at once, however many there are.
  const source = `+a.canonical_source_id IN (SELECT e.source_id FROM structured_events e WHERE ${sql})`;
  return [...conditions.map((condition) => ({ ...condition, sql: `+${condition.sql}` })), { sql: source, values }];
}

/** An event is found by its line, since a repeated one has no row of its own. */
function eventFilters({ eventType, service, hostname, interface: port, eventId, ...filters }: Filters): Condition[] {
  const line = eventId === undefined ? undefined : (lineOf(eventId) ?? 0);
  return [
    ...equals('e.event_type', eventType),
    ...equals('e.service', service),
    // What a switch says is passed on by another host, and people ask for the switch.
    ...(hostname === undefined
      ? []
      : [{ sql: '(e.hostname = ? OR e.embedded_source = ?)', values: [hostname, hostname] }]),
    ...equals("port_name(coalesce(json_extract(e.attributes_json, '$.interface'), ''))", port && portName(port)),
    ...equals('e.line', line),
    ...(filters.timeField === 'eventTime' ? ownTime(filters) : []),
  ];
}

function batchConditions(half: Half, { sourceId, eventId, timeField = 'savedAt', ...filters }: Filters): Condition[] {
  const ofEvent = eventId?.slice(0, eventId.lastIndexOf(':line:'));
  return [
    ...equals(half.source, sourceId),
    ...equals(half.source, ofEvent),
    ...(timeField === 'eventTime' ? [] : [interval(half[timeField], filters)]),
  ];
}

const DAY_MS = 86_400_000;

/** Nothing is saved before it happens, but for the clocks of switches; and the time of its saving is found by an index. */
const ownTime = ({ since, until }: Pick<Filters, 'since' | 'until'>): Condition[] => [
  ...(since === undefined ? [] : [{ sql: 'e.saved_at >= ?', values: [utc(since, -DAY_MS)] }]),
  interval(HAPPENED_AT, { since, until }),
];

/** Whether a time lies in the interval; one that is missing does not. Written like this, a row's time is worked out once. */
const interval = (time: string, { since, until }: Pick<Filters, 'since' | 'until'>): Condition => ({
  sql: `${time} BETWEEN ? AND ?`,
  values: [since === undefined ? '' : utc(since), until === undefined ? '~' : utc(until, -1)],
});

const equals = (column: string, value: string | number | undefined): Condition[] =>
  value === undefined ? [] : [{ sql: `${column} = ?`, values: [value] }];

const all = (conditions: readonly (Condition | undefined)[]): Condition => {
  const given = conditions.filter((condition) => condition !== undefined);
  return { sql: ['1', ...given.map(({ sql }) => sql)].join(' AND '), values: given.flatMap(({ values }) => values) };
};

/** The form of all times that are stored, in which they can be compared as texts. */
export const utc = (instant: string, laterMs = 0): string => new Date(Date.parse(instant) + laterMs).toISOString();

function descending(left: readonly (string | number)[], right: readonly (string | number)[]): number {
  const index = left.findIndex((value, place) => value !== right[place]);
  return index < 0 ? 0 : (left[index] ?? 0) < (right[index] ?? 0) ? 1 : -1;
}
