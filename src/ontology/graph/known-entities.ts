import type { EntityRecordSchema } from '../../contracts/ontology/ontology-records.js';
import type { Database } from '../../kernel/database/database.js';
import { cutText } from '../../kernel/text.js';
import { ChangedRows } from './changed-rows.js';
import { now } from './entities.js';
import { ALIASES, records, validAt } from './tables.js';

/** What ranking and routing look at, of every thing for every request. */
export interface KnownEntity
  extends Pick<EntityRecordSchema, 'id' | 'kind' | 'domain' | 'name' | 'summary' | 'aliases'> {
  readonly updatedAt: string;
  /** All that is said of the thing, in lower case and UTF-8. */
  readonly text: Buffer;
  /** The entry of the thing in the catalog of candidates, in JSON with a comma before it. */
  readonly entry: Buffer;
}

/** Keeps in memory what has to be looked at for every request: reading 20,000 things anew takes a quarter of a second. */
export class KnownEntities {
  readonly #known = new Map<string, KnownEntity>();
  #active: { readonly superseded: string; readonly entities: readonly KnownEntity[] } | undefined;
  readonly changed: ChangedRows;

  constructor(private readonly database: Database) {
    this.changed = new ChangedRows(database, (ids) => this.#read(ids));
  }

  /** The things that nothing newer has replaced, the most recently updated first. */
  listActiveEntitiesForRouting(): readonly KnownEntity[] {
    this.changed.catchUp();
    const time = now();
    // The index holds the predicates of all relations in a few pages; the table would be read whole.
    const { superseded = '[]' } =
      this.database.get<{ superseded: string }>(
        `SELECT json_group_array(DISTINCT r.to_id ORDER BY r.to_id) AS superseded FROM ontology_relations r
         WHERE r.rowid IN (
           SELECT rowid FROM ontology_relations INDEXED BY idx_ontology_relations_to WHERE predicate = 'SUPERSEDES')
         AND ${validAt('r', '?1')}`,
        time,
      ) ?? {};
    if (this.#active?.superseded !== superseded) {
      const left = new Map(this.#known);
      for (const id of JSON.parse(superseded)) left.delete(id);
      this.#active = { superseded, entities: [...left.values()].sort(latestFirst) };
    }
    return this.#active.entities;
  }

  #read(ids: string | undefined): void {
    if (ids === undefined) this.#known.clear();
    const rows = records<Omit<KnownEntity, 'text' | 'entry'> & { attributes: string }>(
      this.database,
      `SELECT json_object('id', e.id, 'kind', e.kind, 'domain', k.domain, 'name', e.name, 'summary', e.summary,
         'aliases', json((${ALIASES})),
         'attributes', e.attributes_json, 'updatedAt', e.updated_at) AS record
       FROM ontology_entities e JOIN ontology_kinds k ON k.kind = e.kind
       ${ids === undefined ? '' : 'WHERE e.id IN (SELECT value FROM json_each(?))'}`,
      ...(ids === undefined ? [] : [ids]),
    );
    for (const { attributes, ...entity } of rows) {
      const { id, kind, domain, name, summary, aliases } = entity;
      const said = [id, kind, domain, name, summary ?? '', ...aliases.map(({ value }) => value), attributes];
      const entry = {
        id,
        name: cutText(name, { units: 100 }),
        summary: summary ? cutText(summary, { units: 120 }) : undefined,
      };
      this.#known.set(id, {
        ...entity,
        text: Buffer.from(said.join(' ').toLowerCase()),
        entry: Buffer.from(`,${JSON.stringify(entry)}`),
      });
    }
    this.#active = undefined;
  }
}

const latestFirst = (left: KnownEntity, right: KnownEntity): number =>
  left.updatedAt === right.updatedAt ? (left.id < right.id ? -1 : 1) : left.updatedAt < right.updatedAt ? 1 : -1;
