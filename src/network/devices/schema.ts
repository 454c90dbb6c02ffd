import type { SchemaStep } from '../../kernel/database/database.js';

/** Files of earlier versions of the application are brought forward, so no step changes once it is out. */
export const steps: readonly SchemaStep[] = [
  {
    version: 1,
    change: (database) =>
      database.script(`
        CREATE TABLE sources (id TEXT PRIMARY KEY, root_url TEXT NOT NULL, kind TEXT NOT NULL);
        CREATE TABLE collections (
          id TEXT PRIMARY KEY, request_key TEXT UNIQUE NOT NULL, source_id TEXT REFERENCES sources (id),
          started_at TEXT NOT NULL, completed_at TEXT, status TEXT NOT NULL, count INTEGER NOT NULL DEFAULT 0,
          online INTEGER NOT NULL DEFAULT 0, offline INTEGER NOT NULL DEFAULT 0, unknown INTEGER NOT NULL DEFAULT 0,
          error TEXT, fields_json TEXT NOT NULL
        );
        CREATE INDEX collections_time ON collections (started_at DESC, id DESC);
        CREATE INDEX collections_source ON collections (source_id, started_at DESC, id DESC);
        CREATE TABLE device_snapshots (
          collection_id TEXT NOT NULL REFERENCES collections (id), device_id TEXT NOT NULL, online TEXT NOT NULL,
          record_json TEXT NOT NULL, PRIMARY KEY (collection_id, device_id)
        );`),
  },
  {
    version: 2,
    change: (database) =>
      database.script("ALTER TABLE collections ADD COLUMN torvek_version TEXT NOT NULL DEFAULT 'unknown'"),
  },
  {
    version: 3,
    change: (database) =>
      database.script(`
        ALTER TABLE device_snapshots ADD COLUMN record_hash TEXT;
        ALTER TABLE device_snapshots ADD COLUMN record_bytes INTEGER;
        ALTER TABLE device_snapshots ADD COLUMN record_chars INTEGER;
        CREATE INDEX device_snapshots_online ON device_snapshots (collection_id, online, device_id);`),
  },
  { version: 4, change: () => {} },
];
