import type { Database, SchemaStep } from '../../../kernel/database/database.js';

const collection = (field: string) => `json_extract(document, '$.collection.${field}')`;
const ofDocument = (field: string) => `json_extract(document, '$.${field}')`;

/** What the statements of this folder say word for word, since an index is used for its own expression only. */
export const sql = {
  runId: ofDocument('runId'),
  sourceId: ofDocument('sourceId'),
  libraryVersion: ofDocument('libraryVersion'),
  isComplete: `${ofDocument('status')} = 'complete'`,
  isDraft: `${ofDocument('status')} = 'draft'`,
  collectedAt: collection('completedAt'),
  sourceRootId: collection('sourceRootId'),
  collectionSourceId: collection('sourceId'),
  contentHash: collection('sha256'),
};

const hasColumn = (database: Database, table: string, column: string): boolean =>
  database.get('SELECT 1 FROM pragma_table_info(?) WHERE name = ?', table, column) !== undefined;

/** Files of earlier versions of the application are brought forward, so no step changes once it is out. */
export const steps: readonly SchemaStep[] = [
  {
    version: 4,
    change(database) {
      database.script(`
        CREATE TABLE IF NOT EXISTS receipts (
          id TEXT PRIMARY KEY, fingerprint TEXT NOT NULL, result TEXT NOT NULL, document TEXT NOT NULL
        );
        CREATE INDEX IF NOT EXISTS receipts_run ON receipts (${sql.runId});
        CREATE TABLE IF NOT EXISTS reviews (
          candidate TEXT NOT NULL, library TEXT NOT NULL, basis TEXT NOT NULL, decision TEXT NOT NULL, receipt TEXT NOT NULL,
          PRIMARY KEY (candidate, library, basis)
        );
        CREATE TABLE IF NOT EXISTS structured_events (
          event_id TEXT PRIMARY KEY, source_id TEXT NOT NULL, run_id TEXT NOT NULL, saved_at TEXT NOT NULL,
          line INTEGER NOT NULL, event_type TEXT, classification TEXT NOT NULL, hostname TEXT, embedded_source TEXT,
          service TEXT, actor TEXT, library_version TEXT NOT NULL DEFAULT 'unknown', time_json TEXT NOT NULL,
          attributes_json TEXT NOT NULL, pattern_ids_json TEXT NOT NULL
        );`);
      if (!hasColumn(database, 'structured_events', 'library_version')) {
        database.script("ALTER TABLE structured_events ADD COLUMN library_version TEXT NOT NULL DEFAULT 'unknown'");
      }
      database.script(`
        CREATE INDEX IF NOT EXISTS structured_events_source_identity ON structured_events (source_id, event_id);
        DROP INDEX IF EXISTS structured_events_recent;
        DROP INDEX IF EXISTS structured_events_type;
        DROP INDEX IF EXISTS structured_events_service;
        DROP INDEX IF EXISTS structured_events_source;
        CREATE INDEX structured_events_recent_v4 ON structured_events (saved_at DESC, source_id DESC, line DESC);
        CREATE INDEX structured_events_type_v4
          ON structured_events (event_type, saved_at DESC, source_id DESC, line DESC);
        CREATE INDEX structured_events_service_v4
          ON structured_events (service, saved_at DESC, source_id DESC, line DESC);
        CREATE INDEX structured_events_source_v4 ON structured_events (source_id, saved_at DESC, line DESC);
        CREATE INDEX structured_events_host_v4
          ON structured_events (hostname, saved_at DESC, source_id DESC, line DESC);`);
    },
  },
  {
    version: 5,
    change: (database) =>
      database.script(`
        ALTER TABLE structured_events ADD COLUMN collected_at TEXT;
        UPDATE structured_events SET collected_at = (
          SELECT ${sql.collectedAt} FROM receipts
          WHERE ${sql.runId} = structured_events.run_id AND ${sql.collectedAt} IS NOT NULL
          ORDER BY receipts.rowid DESC LIMIT 1
        );
        CREATE INDEX structured_events_collected ON structured_events (collected_at DESC, source_id DESC, line DESC);`),
  },
  {
    version: 6,
    change: (database) =>
      database.script(
        'CREATE TABLE IF NOT EXISTS catalog_state (id INTEGER PRIMARY KEY CHECK (id = 1), document TEXT NOT NULL)',
      ),
  },
  {
    version: 7,
    change: (database) =>
      database.script(`
        CREATE INDEX receipts_collection_reuse
          ON receipts (${sql.sourceRootId}, ${sql.contentHash}, ${sql.libraryVersion}) WHERE ${sql.isComplete};
        CREATE INDEX IF NOT EXISTS receipts_collected ON receipts (${sql.collectedAt}) WHERE ${sql.isComplete};
        CREATE TABLE collection_reuses (
          source_id TEXT PRIMARY KEY, canonical_source_id TEXT NOT NULL, collected_at TEXT NOT NULL,
          recorded_at TEXT NOT NULL, collection_json TEXT NOT NULL, receipt_id TEXT NOT NULL REFERENCES receipts (id)
        );
        CREATE INDEX collection_reuses_canonical ON collection_reuses (canonical_source_id);
        CREATE INDEX collection_reuses_time ON collection_reuses (collected_at, source_id);
        CREATE INDEX collection_reuses_recorded ON collection_reuses (recorded_at, source_id);
        ${historyView}`),
  },
];

/** The whole history for whoever reads the file. The application itself reads both halves apart, which stays quick. */
const historyView = `
  CREATE VIEW history_observations AS
    SELECT event_id, source_id, run_id, saved_at, line, event_type, classification, hostname, embedded_source, service,
      actor, library_version, time_json, attributes_json, pattern_ids_json, collected_at, NULL AS canonical_event_id
    FROM structured_events
    UNION ALL
    SELECT a.source_id || ':line:' || e.line, a.source_id, e.run_id, a.recorded_at, e.line, e.event_type,
      e.classification, e.hostname, e.embedded_source, e.service, e.actor, e.library_version,
      replace(e.time_json, e.source_id || ':line:', a.source_id || ':line:'), e.attributes_json, e.pattern_ids_json,
      a.collected_at, e.event_id
    FROM collection_reuses a JOIN structured_events e ON e.source_id = a.canonical_source_id;`;
