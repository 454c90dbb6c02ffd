import type { DeviceField } from '../../contracts/network/device-fields.js';
import type { SnapshotComparisonSchema } from '../../contracts/network/device-records.js';
import type { SnapshotInput } from '../../contracts/network/device-snapshots.js';
import type { Database } from '../../kernel/database/database.js';
import { sha256 } from '../../kernel/json.js';
import { checkedCursor } from '../cursor.js';
import { refused } from '../refusal.js';
import { complete } from './batches.js';
import { checkedPlaceIn } from './cursors.js';
import { stateOf } from './inventory.js';
import { savedValue } from './question.js';

type Item = SnapshotComparisonSchema['items'][number];
type Counts = NonNullable<SnapshotComparisonSchema['counts']>;
type Comparison = SnapshotInput<'devices.snapshots.compare'>;

const PAGE = 4;

export function compare(database: Database, { cursor, ...comparison }: Comparison): SnapshotComparisonSchema {
  const { beforeId, afterId, fields } = comparison;
  requireComparable(database, comparison);
  const scope = sha256(JSON.stringify(comparison));
  const place = checkedPlaceIn(cursor, scope);
  const rows = changesAfter(database, comparison, place);
  const items = rows.slice(0, PAGE).map((row) => itemOf(row, fields));
  const last = rows.length > PAGE ? items.at(-1) : undefined;
  return {
    beforeId,
    afterId,
    fields,
    items,
    counts: cursor === undefined ? countsOf(database, comparison) : null,
    nextCursor: last ? checkedCursor(scope, last.deviceId) : null,
    complete: !last,
  };
}

function requireComparable(database: Database, { beforeId, afterId, fields }: Comparison): void {
  const [before, after] = [complete(database, beforeId), complete(database, afterId)];
  if (before.sourceId === null || before.sourceId !== after.sourceId) {
    throw refused('Compare requires the same known source.');
  }
  if (before.startedAt > after.startedAt) throw refused('beforeId must not be newer than afterId.');
  if (!fields.every((field) => before.fields.includes(field) && after.fields.includes(field))) {
    throw refused('Requested fields are not available in both snapshots.');
  }
}

interface Pair {
  readonly deviceId: string;
  readonly kind: keyof Counts;
  readonly before: string | null;
  readonly after: string | null;
}

/** Each device of either batch with both its records and what became of it. */
function pairsOf({ beforeId, afterId, deviceId, fields }: Comparison) {
  const differs = fields.map(
    (field) => `${savedValue(field, 'old.record_json')} IS NOT ${savedValue(field, 'new.record_json')}`,
  );
  const ids = (batch: string) =>
    `SELECT device_id FROM device_snapshots WHERE collection_id = ${batch} AND (?3 IS NULL OR device_id = ?3)`;
  const sql = `
    SELECT ids.device_id AS deviceId, old.record_json AS before, new.record_json AS after,
      CASE
        WHEN old.record_json IS NULL THEN 'first-observed'
        WHEN new.record_json IS NULL THEN 'not-observed'
        WHEN ${differs.join(' OR ')} THEN 'changed'
        ELSE 'unchanged'
      END AS kind
    FROM (${ids('?1')} UNION ${ids('?2')}) AS ids
    LEFT JOIN device_snapshots AS old ON old.collection_id = ?1 AND old.device_id = ids.device_id
    LEFT JOIN device_snapshots AS new ON new.collection_id = ?2 AND new.device_id = ids.device_id`;
  return { sql, values: [beforeId, afterId, deviceId ?? null] };
}

function changesAfter(database: Database, comparison: Comparison, place: string): Pair[] {
  const { sql, values } = pairsOf(comparison);
  return database.all<Pair>(
    `SELECT * FROM (${sql}) WHERE kind != 'unchanged' AND deviceId > ?4 ORDER BY deviceId LIMIT ${PAGE + 1}`,
    ...[...values, place],
  );
}

function countsOf(database: Database, comparison: Comparison): Counts {
  const { sql, values } = pairsOf(comparison);
  const rows = database.all<{ kind: keyof Counts; count: number }>(
    `SELECT kind, count(*) AS count FROM (${sql}) GROUP BY kind`,
    ...values,
  );
  const none: Counts = { 'first-observed': 0, 'not-observed': 0, changed: 0, unchanged: 0 };
  return { ...none, ...Object.fromEntries(rows.map(({ kind, count }) => [kind, count])) };
}

function itemOf({ deviceId, kind, before, after }: Pair, fields: readonly DeviceField[]): Item {
  const [old, now] = [before, after].map((text) => (text === null ? null : JSON.parse(text)));
  return {
    deviceId,
    kind: kind as Item['kind'],
    changedFields: kind === 'changed' ? fields.filter((field) => old[field] !== now[field]) : [],
    beforeOnline: old && stateOf(old),
    afterOnline: now && stateOf(now),
  };
}
