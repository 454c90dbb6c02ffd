import type { DeviceField } from '../../contracts/network/device-fields.js';
import type { onlineState, SnapshotAnswerSchema } from '../../contracts/network/device-records.js';
import type { SnapshotInput } from '../../contracts/network/device-snapshots.js';
import { jsonBytes } from '../../contracts/request.js';
import type { Database } from '../../kernel/database/database.js';
import { sha256 } from '../../kernel/json.js';
import { checkedCursor } from '../cursor.js';
import { refused } from '../refusal.js';
import { complete } from './batches.js';
import { checkedPlaceIn } from './cursors.js';

type Question = SnapshotInput<'devices.snapshots.query'>;

const PAGE = 4;
const MAX_GROUP_OFFSET = 50_000;

/** Word for word as in the indexes, which are used for their own expression only. The name is one of a fixed list. */
export const savedValue = (field: DeviceField, record = 'record_json'): string =>
  `json_extract(${record},'$.${field}')`;

/** Indexes that make the two most usual questions quick. */
export const ensureQueryIndexes = (database: Database): void =>
  database.script(`
    CREATE INDEX IF NOT EXISTS device_snapshots_ip
      ON device_snapshots (collection_id, ${savedValue('ipaddress')}, device_id);
    CREATE INDEX IF NOT EXISTS device_snapshots_host
      ON device_snapshots (collection_id, ${savedValue('hostname')}, device_id);`);

/** Texts are compared as they are: a record without the field meets no condition. */
const conditions: Readonly<Record<Question['where'][number]['op'], (value: string) => string>> = {
  eq: (value) => `${value} = ?`,
  ne: (value) => `${value} != ?`,
  gt: (value) => `${value} > ?`,
  gte: (value) => `${value} >= ?`,
  lt: (value) => `${value} < ?`,
  lte: (value) => `${value} <= ?`,
  contains: (value) => `instr(${value}, ?) > 0`,
  prefix: (value) => `instr(${value}, ?) = 1`,
};

/** What a record must meet, as SQL with the values that belong to it. */
function filterOf({ collectionId, deviceId, ipaddress, hostname, online, where }: Question) {
  const parts: [condition: string, value: string | undefined][] = [
    ['collection_id = ?', collectionId],
    ['device_id = ?', deviceId],
    [`${savedValue('ipaddress')} = ?`, ipaddress],
    [`${savedValue('hostname')} = ?`, hostname],
    ['online = ?', online],
    ...where.map(({ field, op, value }): [string, string] => [conditions[op](savedValue(field)), value]),
  ];
  const given = parts.flatMap(([condition, value]) => (value === undefined ? [] : [{ condition, value }]));
  return { sql: given.map(({ condition }) => condition).join(' AND '), values: given.map(({ value }) => value) };
}

export function query(database: Database, { cursor, ...question }: Question): SnapshotAnswerSchema {
  const { collectionId, groupBy } = question;
  complete(database, collectionId);
  const scope = sha256(JSON.stringify(question));
  const after = checkedPlaceIn(cursor, scope);
  const filter = filterOf(question);
  const count = () =>
    database.get<{ total: number }>(
      `SELECT count(*) AS total FROM device_snapshots WHERE ${filter.sql}`,
      ...filter.values,
    )?.total ?? 0;
  const total = cursor === undefined ? count() : null;
  const page = groupBy.length > 0 ? groupPage(database, question, after) : recordPage(database, question, after);
  const { next, ...found } = page;
  const nextCursor = next === undefined ? null : checkedCursor(scope, next);
  return { collectionId, total, ...found, nextCursor, complete: next === undefined };
}

function recordPage(database: Database, question: Question, after: string) {
  const { sql, values } = filterOf(question);
  const rows = database.all<{ deviceId: string; online: onlineState; record: string }>(
    `SELECT device_id AS deviceId, online, record_json AS record FROM device_snapshots
      WHERE ${sql} AND device_id > ? ORDER BY device_id LIMIT ${PAGE + 1}`,
    ...[...values, after],
  );
  const items = rows
    .slice(0, PAGE)
    .map(({ record, ...device }) => ({ ...device, ...project(record, question.fields) }));
  return { groups: null, items, next: rows.length > PAGE ? items.at(-1)?.deviceId : undefined };
}

function groupPage(database: Database, question: Question, after: string) {
  const offset = Number(after);
  if (!(Number.isInteger(offset) && offset >= 0 && offset <= MAX_GROUP_OFFSET)) throw refused('Invalid group cursor.');
  const { sql, values } = filterOf(question);
  const by = question.groupBy.map((field) => savedValue(field)).join(', ');
  // With min(), the engine takes the other columns from the row that has the smallest id.
  const rows = database.all<{ count: number; representativeDeviceId: string; record: string }>(
    `SELECT count(*) AS count, min(device_id) AS representativeDeviceId, record_json AS record FROM device_snapshots
      WHERE ${sql} GROUP BY ${by} ORDER BY ${by} LIMIT ${PAGE + 1} OFFSET ?`,
    ...[...values, offset],
  );
  const groups = rows
    .slice(0, PAGE)
    .map(({ record, ...group }) => ({ ...project(record, question.groupBy), ...group }));
  return { groups, items: [], next: rows.length > PAGE ? `${offset + PAGE}` : undefined };
}

const MAX_VALUE_BYTES = 80;

/** Some fields of a saved record. Long values are named, not cut: a part could be taken for the whole. */
function project(recordJson: string, fields: readonly DeviceField[]) {
  const record: Partial<Record<DeviceField, string>> = JSON.parse(recordJson);
  const values: Record<string, string> = {};
  const omittedFields: string[] = [];
  for (const field of fields) {
    const value = record[field];
    if (value === undefined) continue;
    if (jsonBytes(value) <= MAX_VALUE_BYTES) values[field] = value;
    else omittedFields.push(field);
  }
  return { values, omittedFields };
}
