import type { Database } from '../../../kernel/database/database.js';
import type { ObservationGroup } from '../observations/observation-groups.js';
import type { SavedBatch } from '../observations/observation-windows.js';
import { utc } from './history-rows.js';
import { sql } from './schema.js';

interface BatchRow {
  readonly receipt: number;
  readonly receiptId: string;
  /** The path of the batch's evidence. */
  readonly path: string;
  readonly libraryVersion: string;
  readonly sourceRootId: string;
  readonly sourceId: string;
  readonly collectedAt: string;
}

const ofReceipt = `receipts.rowid AS receipt, receipts.id AS receiptId, json_extract(result, '$.path') AS path,
  ${sql.libraryVersion} AS libraryVersion, ${sql.sourceRootId} AS sourceRootId`;

/** The batches that were collected in the interval and whose review is complete, ordered by time and source. */
export function savedBatches(database: Database, since: string, until: string): SavedBatch[] {
  const interval = [utc(since), utc(until)];
  const saved = database.all<BatchRow>(
    `SELECT ${ofReceipt}, ${sql.collectionSourceId} AS sourceId, ${sql.collectedAt} AS collectedAt FROM receipts
    WHERE ${sql.isComplete} AND ${sql.collectedAt} >= ? AND ${sql.collectedAt} < ? ORDER BY receipts.rowid`,
    ...interval,
  );
  const repeated = database.all<BatchRow>(
    `SELECT ${ofReceipt}, source_id AS sourceId, collected_at AS collectedAt
    FROM collection_reuses JOIN receipts ON receipts.id = receipt_id WHERE collected_at >= ? AND collected_at < ?`,
    ...interval,
  );
  const newest = new Map(saved.map((row) => [row.sourceId, row])); // a batch is as old in each of its reviews
  const groups = new Map<number, readonly ObservationGroup[] | null>();
  const keyOf = ({ collectedAt, sourceId }: BatchRow) => `${collectedAt} ${sourceId}`;
  return [...newest.values(), ...repeated]
    .sort((left, right) => (keyOf(left) < keyOf(right) ? -1 : 1))
    .map(({ receipt, ...batch }) => {
      const known = groups.get(receipt) ?? groupsOf(database, receipt);
      groups.set(receipt, known);
      return { ...batch, groups: known };
    });
}

function groupsOf(database: Database, receipt: number): readonly ObservationGroup[] | null {
  const row = database.get<{ groups: string | null }>(
    "SELECT document -> '$.observationGroups' AS groups FROM receipts WHERE rowid = ?",
    receipt,
  );
  return JSON.parse(row?.groups ?? 'null');
}
