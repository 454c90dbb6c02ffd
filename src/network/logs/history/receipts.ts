import type { SyslogCollectionSchema } from '../../../contracts/network/syslog-collection.js';
import type { SyslogSaveResponse } from '../../../contracts/network/syslog-save.js';
import type { Database } from '../../../kernel/database/database.js';
import { lineOf } from '../analysis/event.js';
import type { ReviewDocument, SavedDecision } from '../saving/document.js';
import { sections } from '../saving/evidence-parts.js';
import type { StructuredEvent } from '../saving/structured-history.js';
import { sql } from './schema.js';

/** What a save was asked for, and what it answered. */
export interface Receipt {
  readonly fingerprint: string;
  readonly result: SyslogSaveResponse;
}

export function receiptOf(database: Database, saveKey: string): Receipt | undefined {
  const row = database.get<{ fingerprint: string; result: string }>(
    'SELECT fingerprint, result FROM receipts WHERE id = ?',
    saveKey,
  );
  return row && { fingerprint: row.fingerprint, result: JSON.parse(row.result) };
}

/** The newest judgments about a run as JSON text; undefined when the reader knows them by their receipt. */
export function newerJudgments(
  database: Database,
  runId: string,
  known: number | undefined,
): { readonly receipt: number; readonly judgments: string } | undefined {
  const newest = `FROM receipts WHERE ${sql.runId} = ? ORDER BY rowid DESC LIMIT 1`;
  const receipt = database.get<{ rowid: number }>(`SELECT rowid ${newest}`, runId)?.rowid;
  if (receipt === undefined || receipt === known) return undefined;
  const row = database.get<{ judgments: string }>(
    `SELECT json_object('retentionDecisions', document -> '$.retentionDecisions',
      'candidateDecisions', document -> '$.candidateDecisions') AS judgments FROM receipts WHERE rowid = ?`,
    receipt,
  );
  return row && { receipt, judgments: row.judgments };
}

export interface SaveRecord extends Receipt {
  readonly saveKey: string;
  /** JSON text, like the history. */
  readonly document: Uint8Array;
  readonly history: Uint8Array;
}

/** Keeps all that a save leaves, or nothing. */
export function saveReview(database: Database, { saveKey, fingerprint, result, ...texts }: SaveRecord): void {
  const document = Buffer.from(texts.document).toString();
  const { sourceId, runId, libraryVersion, collection, candidateDecisions }: ReviewDocument = JSON.parse(document);
  const history: StructuredEvent[] = JSON.parse(Buffer.from(texts.history).toString());
  const savedAt = new Date().toISOString();
  database.transaction(() => {
    // All that an earlier draft says stands in this document, too.
    database.run(
      `UPDATE receipts SET document = json_remove(document, ${judgedSections}) WHERE ${sql.runId} = ? AND ${sql.isDraft}`,
      runId,
    );
    database.run('INSERT INTO receipts VALUES (?, ?, ?, ?)', saveKey, fingerprint, JSON.stringify(result), document);
    for (const decision of candidateDecisions) {
      const { candidateId, basis } = decision;
      const text = JSON.stringify(decision);
      database.run(
        'INSERT OR REPLACE INTO reviews VALUES (?, ?, ?, ?, ?)',
        candidateId,
        libraryVersion,
        basis,
        text,
        saveKey,
      );
    }
    for (const event of history) {
      const { eventId, eventType, classification, source, attributes } = event;
      const line = lineOf(eventId);
      if (line === undefined) throw new Error('Invalid structured event ID');
      database.run(
        `INSERT OR REPLACE INTO structured_events (event_id, source_id, run_id, saved_at, line, event_type, classification,
          hostname, embedded_source, service, actor, library_version, time_json, attributes_json, pattern_ids_json,
          collected_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
        ...[eventId, sourceId, runId, savedAt, line, eventType, classification],
        ...[source.hostname, source.embeddedSource, attributes.service, attributes.user].map(storable),
        ...[libraryVersion, ...[event.time, attributes, event.patternIds].map((value) => JSON.stringify(value))],
        collection?.completedAt ?? null,
      );
    }
  });
}

const judgedSections = sections.map((section) => `'$.${section}'`).join();

/** The saves whose files nobody needs: the drafts that this one replaces, or itself when it never got a receipt. */
export function needlessEvidence(database: Database, saveKey: string): string[] {
  const receipt = database.get<{ rowid: number; run: string }>(
    `SELECT rowid, ${sql.runId} AS run FROM receipts WHERE id = ?`,
    saveKey,
  );
  if (!receipt) return [saveKey];
  return database
    .all<{ id: string }>(
      `SELECT id FROM receipts WHERE ${sql.runId} = ? AND rowid < ? AND ${sql.isDraft}`,
      ...[receipt.run, receipt.rowid],
    )
    .map(({ id }) => id);
}

/** The columns are for searching; JSON beside them has the text as it was. */
const storable = (text: string | null | undefined): string | null =>
  text?.replace(/[\0\p{Surrogate}]/gu, '\uFFFD') ?? null;

export interface DecisionKey {
  readonly candidateId: string;
  readonly libraryVersion: string;
  readonly basis: string;
}

/** What was decided about the same evidence under the same rules. */
export function priorDecision(
  database: Database,
  { candidateId, libraryVersion, basis }: DecisionKey,
): (SavedDecision & { readonly receiptId: string }) | null {
  const row = database.get<{ decision: string; receipt: string }>(
    'SELECT decision, receipt FROM reviews WHERE candidate = ? AND library = ? AND basis = ?',
    ...[candidateId, libraryVersion, basis],
  );
  return row ? { ...JSON.parse(row.decision), receiptId: row.receipt } : null;
}

/** A saved batch that a new one repeats. */
export interface CollectionReuse {
  readonly receiptId: string;
  readonly canonicalSourceId: string;
  readonly saved: SyslogSaveResponse;
}

/**
 * Notes that a batch was collected whose review is complete: the same bytes from the same root, under the same rules, with
 * no event judged anew since. Null when there is none.
 */
export const recordCollectionReuse = (
  database: Database,
  collection: SyslogCollectionSchema,
  libraryVersion: string,
): CollectionReuse | null =>
  database.transaction(() => {
    const row = database.get<{ id: string; result: string; source: string }>(
      `SELECT id, result, ${sql.sourceId} AS source FROM receipts
      WHERE ${sql.isComplete} AND ${sql.sourceRootId} = ? AND ${sql.contentHash} = ? AND ${sql.libraryVersion} = ?
        AND NOT EXISTS (SELECT 1 FROM structured_events WHERE source_id = ${sql.sourceId} AND library_version <> ?)
      ORDER BY rowid DESC LIMIT 1`,
      ...[collection.sourceRootId, collection.sha256, libraryVersion, libraryVersion],
    );
    if (!row) return null;
    database.run(
      'INSERT INTO collection_reuses VALUES (?, ?, ?, ?, ?, ?)',
      ...[collection.sourceId, row.source, collection.completedAt, new Date().toISOString()],
      ...[JSON.stringify(collection), row.id],
    );
    return { receiptId: row.id, canonicalSourceId: row.source, saved: JSON.parse(row.result) };
  });
