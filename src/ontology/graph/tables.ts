import type { Database, DatabaseValue } from '../../kernel/database/database.js';

/** Times are ISO texts in UTC. They are compared as moments, through `julianday`, since one moment has several texts. */
export const TABLES = `
CREATE TABLE IF NOT EXISTS ontology_kinds (
  kind TEXT PRIMARY KEY,
  domain TEXT NOT NULL,
  description TEXT NOT NULL,
  required_attributes_json TEXT NOT NULL,
  builtin INTEGER NOT NULL DEFAULT 0
);
CREATE TABLE IF NOT EXISTS ontology_predicates (
  predicate TEXT PRIMARY KEY,
  domain TEXT NOT NULL,
  description TEXT NOT NULL,
  allowed_from_json TEXT NOT NULL,
  allowed_to_json TEXT NOT NULL,
  builtin INTEGER NOT NULL DEFAULT 0
);
CREATE TABLE IF NOT EXISTS ontology_entities (
  id TEXT PRIMARY KEY,
  kind TEXT NOT NULL REFERENCES ontology_kinds(kind),
  name TEXT NOT NULL,
  status TEXT NOT NULL DEFAULT 'active',
  summary TEXT,
  attributes_json TEXT NOT NULL,
  provenance_json TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
);
CREATE INDEX IF NOT EXISTS idx_ontology_entities_kind ON ontology_entities(kind);
CREATE TABLE IF NOT EXISTS ontology_aliases (
  namespace TEXT NOT NULL,
  value TEXT NOT NULL,
  entity_id TEXT NOT NULL REFERENCES ontology_entities(id) ON DELETE CASCADE,
  PRIMARY KEY (namespace, value)
);
CREATE INDEX IF NOT EXISTS idx_ontology_aliases_entity ON ontology_aliases(entity_id);
CREATE TABLE IF NOT EXISTS ontology_relations (
  id TEXT PRIMARY KEY,
  from_id TEXT NOT NULL REFERENCES ontology_entities(id) ON DELETE CASCADE,
  predicate TEXT NOT NULL REFERENCES ontology_predicates(predicate),
  to_id TEXT NOT NULL REFERENCES ontology_entities(id) ON DELETE CASCADE,
  attributes_json TEXT NOT NULL,
  valid_from TEXT NOT NULL,
  valid_to TEXT,
  provenance_json TEXT NOT NULL,
  created_at TEXT NOT NULL
);
CREATE INDEX IF NOT EXISTS idx_ontology_relations_from ON ontology_relations(from_id, predicate, valid_to);
CREATE INDEX IF NOT EXISTS idx_ontology_relations_to ON ontology_relations(to_id, predicate, valid_to);
CREATE TABLE IF NOT EXISTS ontology_observations (
  id TEXT PRIMARY KEY,
  entity_id TEXT NOT NULL REFERENCES ontology_entities(id) ON DELETE CASCADE,
  event_type TEXT NOT NULL,
  severity TEXT NOT NULL,
  observed_at TEXT NOT NULL,
  summary TEXT NOT NULL,
  payload_json TEXT NOT NULL,
  provenance_json TEXT NOT NULL,
  created_at TEXT NOT NULL
);
CREATE INDEX IF NOT EXISTS idx_ontology_observations_entity ON ontology_observations(entity_id, observed_at DESC);
CREATE TABLE IF NOT EXISTS ontology_metadata (
  key TEXT PRIMARY KEY,
  value_json TEXT NOT NULL
);`;

/** Whether a relation is valid at a moment: from its start on, and until just before its end. */
export const validAt = (relation: string, moment: string): string =>
  `julianday(${relation}.valid_from) <= julianday(${moment})
   AND (${relation}.valid_to IS NULL OR julianday(${relation}.valid_to) > julianday(${moment}))`;

/** Whether something newer has taken the place of a thing at a moment. */
export const supersededAt = (id: string, moment: string): string =>
  `EXISTS (SELECT 1 FROM ontology_relations newer
   WHERE newer.to_id = ${id} AND newer.predicate = 'SUPERSEDES' AND ${validAt('newer', moment)})`;

/** Reads rows that are one JSON text each, named `record`. */
export const records = <Shape>(database: Database, sql: string, ...values: DatabaseValue[]): Shape[] =>
  database.all<{ record: string }>(sql, ...values).map(({ record }) => JSON.parse(record));

/** An observation of the table `o` as a record. */
export const OBSERVATION = `json_object(
  'id', o.id, 'entityId', o.entity_id, 'eventType', o.event_type, 'severity', o.severity,
  'observedAt', o.observed_at, 'summary', o.summary, 'payload', json(o.payload_json),
  'provenance', json(o.provenance_json))`;

/** The aliases of a thing of the table `e` as records. */
export const ALIASES = `
  SELECT json_group_array(json_object('namespace', namespace, 'value', value) ORDER BY namespace, value)
  FROM ontology_aliases WHERE entity_id = e.id`;
