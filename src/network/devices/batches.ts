import { randomUUID } from 'node:crypto';
import { deviceFields } from '../../contracts/network/device-fields.js';
import type { SnapshotListSchema, snapshotBatch } from '../../contracts/network/device-records.js';
import type { SnapshotInput } from '../../contracts/network/device-snapshots.js';
import type { Database } from '../../kernel/database/database.js';
import { sha256 } from '../../kernel/json.js';
import { refused } from '../refusal.js';
import { placeIn, plainCursor } from './cursors.js';
import type { InventoryDevice } from './inventory.js';

interface BatchRow {
  readonly id: string;
  readonly source_id: string | null;
  readonly started_at: string;
  readonly completed_at: string | null;
  readonly status: snapshotBatch['status'];
  readonly count: number;
  readonly online: number;
  readonly offline: number;
  readonly unknown: number;
  readonly error: string | null;
  readonly fields_json: string;
  readonly torvek_version: string;
}

const viewOf = (row: BatchRow): snapshotBatch => ({
  torvekVersion: row.torvek_version,
  contractVersion: 1,
  collectionId: row.id,
  sourceId: row.source_id,
  startedAt: row.started_at,
  completedAt: row.completed_at,
  status: row.status,
  deviceCount: row.count,
  online: row.online,
  offline: row.offline,
  unknown: row.unknown,
  error: row.error,
  fields: JSON.parse(row.fields_json),
  sourceCoverage: 'unknown',
  timeBasis: 'collection-time; inventory timestamp preserved without inferred timezone',
});

const now = () => new Date().toISOString();

export function inspect(database: Database, id: string): snapshotBatch {
  const row = database.get<BatchRow>('SELECT * FROM collections WHERE id = ?', id);
  if (!row) throw refused('Unknown collection ID in this workspace.');
  return viewOf(row);
}

/** Refuses a batch that is not complete, since no other has devices. */
export function complete(database: Database, id: string): snapshotBatch {
  const batch = inspect(database, id);
  if (batch.status !== 'complete') {
    throw refused('Collection has no complete snapshot. Inspect its status first.');
  }
  return batch;
}

/** The batch that a request has begun, whatever became of it. */
export function lookup(database: Database, key: string): snapshotBatch | undefined {
  const row = database.get<BatchRow>('SELECT * FROM collections WHERE request_key = ?', key);
  return row && viewOf(row);
}

/** A request that comes again gets its batch and begins nothing. */
export function start(database: Database, key: string): { fresh: boolean; batch: snapshotBatch } {
  return database.transaction(() => {
    const known = lookup(database, key);
    if (known) return { fresh: false, batch: known };
    const id = randomUUID();
    database.run(
      "INSERT INTO collections (id, request_key, started_at, status, fields_json) VALUES (?, ?, ?, 'running', ?)",
      ...[id, key, now(), JSON.stringify(deviceFields)],
    );
    return { fresh: true, batch: inspect(database, id) };
  });
}

export function source(database: Database, id: string, rootUrl: string, torvekVersion: string): void {
  const address = normalized(rootUrl);
  const sourceId = `vopra:${sha256(address).slice(0, 32)}`;
  database.run("INSERT OR IGNORE INTO sources (id, root_url, kind) VALUES (?, ?, 'torvek')", sourceId, address);
  database.run(
    "UPDATE collections SET source_id = ?, torvek_version = ? WHERE id = ? AND status = 'running'",
    ...[sourceId, torvekVersion, id],
  );
}

/** One service has one address, however somebody has signed in there. */
function normalized(rootUrl: string): string {
  const url = new URL(rootUrl);
  Object.assign(url, { username: '', password: '', search: '', hash: '' });
  return url.href.replace(/\/$/, '');
}

export function fail(database: Database, id: string, status: 'failed' | 'cancelled', error: string): void {
  database.run(
    "UPDATE collections SET status = ?, completed_at = ?, error = ? WHERE id = ? AND status = 'running'",
    ...[status, now(), error, id],
  );
}

/** Closes the batches of an application that has ended without a word. */
export function recover(database: Database): void {
  database.run(
    "UPDATE collections SET status = 'interrupted', completed_at = ?, error = ? WHERE status = 'running'",
    ...[now(), 'Application stopped before collection completed; use a new key to collect again.'],
  );
}

/** All devices become readable together with the complete state, or none does. */
export function finish(database: Database, id: string, devices: readonly InventoryDevice[]): void {
  const count = (state: string) => devices.filter(({ online }) => online === state).length;
  const [online, offline] = [count('online'), count('offline')];
  const counts = [devices.length, online, offline, devices.length - online - offline];
  database.transaction(() => {
    const changed = database.run(
      `UPDATE collections SET status = 'complete', completed_at = ?, count = ?, online = ?, offline = ?, unknown = ?
        WHERE id = ? AND status = 'running'`,
      ...[now(), ...counts, id],
    );
    if (changed === 0) throw new Error(`The collection ${id} runs no longer.`); // nobody could read its devices
    for (const { deviceId, online, record } of devices) {
      const text = JSON.stringify(record);
      database.run(
        'INSERT INTO device_snapshots VALUES (?1, ?2, ?3, ?4, ?5, ?6, length(?4))',
        ...[id, deviceId, online, text, sha256(text), Buffer.byteLength(text)],
      );
    }
  });
}

const PAGE = 4;

/** The latest start first. */
export function list(
  database: Database,
  { sourceId, before, cursor }: SnapshotInput<'devices.snapshots.list'>,
): SnapshotListSchema {
  const scope = sha256(JSON.stringify([sourceId ?? null, before ?? null]));
  const place = placeIn(cursor, scope);
  if (place !== undefined && !(typeof place === 'string' && place.length === 60)) {
    throw refused('Invalid batch cursor.');
  }
  const rows = database.all<BatchRow>(
    `SELECT * FROM collections
      WHERE (?1 IS NULL OR source_id = ?1) AND (?2 IS NULL OR started_at <= ?2)
        AND (?3 IS NULL OR (started_at, id) < (?3, ?4))
      ORDER BY started_at DESC, id DESC LIMIT ?5`,
    ...[sourceId ?? null, before === undefined ? null : new Date(before).toISOString()],
    ...[place?.slice(0, 24) ?? null, place?.slice(24) ?? null, PAGE + 1],
  );
  const items = rows.slice(0, PAGE).map(viewOf);
  const last = rows.length > PAGE ? items.at(-1) : undefined;
  const nextCursor = last ? plainCursor(scope, last.startedAt + last.collectionId) : null;
  return { items, nextCursor, complete: !last };
}
