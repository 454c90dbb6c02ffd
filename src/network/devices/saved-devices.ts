import type {
  onlineState,
  SnapshotDetailSchema,
  SnapshotDevicesSchema,
} from '../../contracts/network/device-records.js';
import type { SnapshotInput } from '../../contracts/network/device-snapshots.js';
import type { Database } from '../../kernel/database/database.js';
import { sha256 } from '../../kernel/json.js';
import { refused } from '../refusal.js';
import { complete } from './batches.js';
import { placeIn, plainCursor } from './cursors.js';

const PAGE = 8;

export function devices(
  database: Database,
  { collectionId, online, cursor }: SnapshotInput<'devices.snapshots.devices'>,
): SnapshotDevicesSchema {
  const batch = complete(database, collectionId);
  const scope = sha256(`devices:${collectionId}:${online ?? 'all'}`);
  const rows = database.all<{ deviceId: string; online: onlineState }>(
    `SELECT device_id AS deviceId, online FROM device_snapshots
      WHERE collection_id = ? AND device_id > ? ${online ? 'AND online = ?' : ''} ORDER BY device_id LIMIT ${PAGE + 1}`,
    ...[collectionId, `${placeIn(cursor, scope) ?? ''}`, ...(online ? [online] : [])],
  );
  const items = rows.slice(0, PAGE);
  const last = rows.length > PAGE ? items.at(-1) : undefined;
  return {
    collectionId,
    total: online ? batch[online] : batch.deviceCount,
    items,
    nextCursor: last ? plainCursor(scope, last.deviceId) : null,
    complete: !last,
  };
}

/** In characters, as the engine counts them. */
const PART = 700;

/** What is known of the whole text of a record. */
interface RecordFacts {
  readonly hash: string;
  readonly bytes: number;
  readonly length: number;
}

export function read(
  database: Database,
  { collectionId, deviceId, cursor }: SnapshotInput<'devices.snapshots.read'>,
): SnapshotDetailSchema {
  complete(database, collectionId);
  const scope = sha256(JSON.stringify(['detail-v3', collectionId, deviceId]));
  const offset = placeIn(cursor, scope) ?? 0;
  const { hash, bytes, length } = factsOf(database, collectionId, deviceId);
  if (typeof offset !== 'number' || !Number.isSafeInteger(offset) || offset < 0 || offset > length) {
    throw refused('Invalid detail cursor.');
  }
  const part = database.get<{ content: string }>(
    `SELECT substr(record_json, ?, ${PART}) AS content FROM device_snapshots WHERE collection_id = ? AND device_id = ?`,
    ...[offset + 1, collectionId, deviceId],
  );
  const end = Math.min(length, offset + PART);
  return {
    collectionId,
    deviceId,
    content: part?.content ?? '',
    sha256: hash,
    totalBytes: bytes,
    nextCursor: end < length ? plainCursor(scope, end) : null,
    complete: end === length,
  };
}

function factsOf(database: Database, ...device: [collectionId: string, deviceId: string]): RecordFacts {
  const known = database.get<RecordFacts | { hash: null }>(
    `SELECT record_hash AS hash, record_bytes AS bytes, record_chars AS length FROM device_snapshots
      WHERE collection_id = ? AND device_id = ?`,
    ...device,
  );
  if (!known) throw refused('Device was not observed in this collection; absence does not prove offline.');
  if (known.hash !== null) return known;
  complement(database, ...device);
  return factsOf(database, ...device);
}

/** Earlier versions of the application saved the text of a record alone. */
function complement(database: Database, ...device: [collectionId: string, deviceId: string]): void {
  const row = database.get<{ text: string }>(
    'SELECT record_json AS text FROM device_snapshots WHERE collection_id = ? AND device_id = ?',
    ...device,
  );
  const text = row?.text ?? '';
  database.run(
    `UPDATE device_snapshots SET record_hash = ?, record_bytes = ?, record_chars = length(record_json)
      WHERE collection_id = ? AND device_id = ? AND record_hash IS NULL`,
    ...[sha256(text), Buffer.byteLength(text), ...device],
  );
}
