import { ConnectionBindingsSchema, mergeConnectionSources } from '../../contracts/connections/connection-bindings.js';
import type { Database } from '../../kernel/database/database.js';

const KEY = 'connection_sources';

/** The accounts whose data the graph may hold. A value that cannot be read counts as none. */
export function connectionSources(database: Database): ConnectionBindingsSchema {
  const row = database.get<{ value_json: string }>('SELECT value_json FROM ontology_metadata WHERE key = ?', KEY);
  try {
    return ConnectionBindingsSchema.safeParse(JSON.parse(row?.value_json ?? '[]')).data ?? [];
  } catch {
    return [];
  }
}

/** Adds accounts whose data the graph can hold from now on; none is ever taken out. */
export function retainConnectionSources(database: Database, sources: ConnectionBindingsSchema = []): void {
  if (sources.length === 0) return;
  const recorded = connectionSources(database);
  const merged = mergeConnectionSources(recorded, sources);
  if (JSON.stringify(merged) === JSON.stringify(recorded)) return;
  database.run(
    'INSERT INTO ontology_metadata VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value_json = excluded.value_json',
    ...[KEY, JSON.stringify(merged)],
  );
}
