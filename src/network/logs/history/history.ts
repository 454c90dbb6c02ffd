import type {
  SyslogHistoryQueryResponse,
  SyslogHistoryQuerySchema,
  SyslogHistoryReadResponse,
  SyslogHistoryReadSchema,
} from '../../../contracts/network/syslog-history.js';
import type { Database } from '../../../kernel/database/database.js';
import { sha256 } from '../../../kernel/json.js';
import { textIdentity, textPage } from '../../../kernel/pages.js';
import { checkedCursor, checkedPlace, decodeCursor, encodeCursor } from '../../cursor.js';
import { refused } from '../../refusal.js';
import { replyPage, withoutLongFields } from '../reply-page.js';
import { countHistory, defineReaders, type HistoryRow, historyRow, historyRows, type Place } from './history-rows.js';

type Item = SyslogHistoryQueryResponse['items'][number];

/** What can be left out of an item when it is long. */
const droppable = [
  'eventType',
  'libraryVersion',
  'classification',
  'source',
  'time',
  'attributes',
  'patternIds',
] as const;

const KEPT_TIME =
  'collectedAt is acquisition completion, savedAt is persistence. Neither is event occurrence time. Rows without collection time are excluded from collectedAt queries.';
const OWN_TIME =
  'it is what the event tells of itself. A time without year or zone is read as the last such day before it was saved, in the zone of since. Rows without any time are excluded.';

export function queryHistory(
  database: Database,
  { cursor, limit, ...filters }: SyslogHistoryQuerySchema,
): SyslogHistoryQueryResponse {
  const fingerprint = sha256(JSON.stringify(filters)).slice(0, 16);
  const after = cursor === undefined ? undefined : placeOf(cursor, fingerprint);
  const { timeField = 'savedAt' } = filters;
  defineReaders(database, filters);
  const total = cursor === undefined ? countHistory(database, filters) : null;
  const rows = historyRows(database, filters, { after, limit: limit + 1 });

  const page = (items: Item[]): SyslogHistoryQueryResponse => {
    const last = items.length < rows.length ? rows[items.length - 1] : undefined;
    const nextCursor = last
      ? encodeCursor({
          after: { savedAt: last.at, sourceId: last.source_id, line: last.line },
          fingerprint,
        })
      : null;
    return {
      total,
      items,
      nextCursor,
      complete: nextCursor === null,
      more:
        nextCursor === null
          ? null
          : { operation: 'syslog.history.query', input: { ...filters, limit, cursor: nextCursor } },
      timeBasis: `since/until and ordering use ${timeField}; ${timeField === 'eventTime' ? OWN_TIME : KEPT_TIME}`,
    };
  };

  return replyPage(rows.slice(0, limit), (row) => shortened(historyItem(row)), page);
}

function placeOf(cursor: string, fingerprint: string): Place {
  const decoded = decodeCursor(cursor);
  if (!decoded) throw refused('Invalid history cursor');
  const { savedAt, sourceId, line } = Object(decoded.after) as Partial<Place>;
  const isPlace = typeof savedAt === 'string' && typeof sourceId === 'string' && Number.isSafeInteger(line);
  if (!isPlace || Number(line) < 1 || decoded.fingerprint !== fingerprint) {
    throw refused('History cursor does not match this query');
  }
  return { savedAt, sourceId, line: Number(line) };
}

/** Digests are made of its JSON text, so the order of the fields stays. */
const historyItem = (row: HistoryRow) => ({
  eventId: row.event_id,
  sourceId: row.source_id,
  line: row.line,
  savedAt: row.saved_at,
  collectedAt: row.collected_at,
  ...(row.canonical_event_id !== null && { canonicalEventId: row.canonical_event_id }),
  eventType: row.event_type,
  libraryVersion: row.library_version,
  classification: row.classification,
  source: { hostname: row.hostname, embeddedSource: row.embedded_source },
  time: JSON.parse(row.time_json) as Record<string, string>,
  attributes: JSON.parse(row.attributes_json) as Record<string, string>,
  patternIds: JSON.parse(row.pattern_ids_json) as string[],
});

function shortened(item: ReturnType<typeof historyItem>): Item {
  const told = withoutLongFields(item, droppable);
  const dataComplete = told.omittedFields.length === 0;
  const more = dataComplete ? null : { operation: 'syslog.history.read' as const, input: { eventId: item.eventId } };
  return { ...told, dataComplete, more };
}

const PAGE = { characters: 700 };

/** One event whole, page by page. */
export function readHistory(
  database: Database,
  { eventId, cursor }: SyslogHistoryReadSchema,
): SyslogHistoryReadResponse {
  const row = historyRow(database, eventId);
  if (!row) throw refused('Unknown history event in this workspace');
  const text = JSON.stringify(historyItem(row));
  const identity = textIdentity(text);
  const scope = sha256(eventId + identity.sha256);
  const offset = cursor === undefined ? 0 : offsetOf(cursor, scope);
  if (offset > text.length) throw refused('Invalid history cursor offset');
  const { content, nextOffset, complete } = textPage(text, offset, PAGE);
  const nextCursor = nextOffset === null ? null : checkedCursor(scope, nextOffset);
  return {
    eventId,
    content,
    ...identity,
    nextCursor,
    complete,
    more: nextCursor === null ? null : { operation: 'syslog.history.read', input: { eventId, cursor: nextCursor } },
  };
}

function offsetOf(cursor: string, scope: string): number {
  const offset = checkedPlace(cursor, scope);
  if (typeof offset === 'number' && Number.isSafeInteger(offset) && offset >= 0) return offset;
  throw refused('Invalid history cursor; copy more.input exactly or restart this event read');
}
