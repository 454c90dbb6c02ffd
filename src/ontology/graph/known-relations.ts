import { compareUnits } from '../../kernel/collation.js';
import type { Database } from '../../kernel/database/database.js';
import { ChangedRows } from './changed-rows.js';

interface Visited {
  /** The number of the last traversal that came by. A set of all that it has met would take most of its time. */
  visit: number;
}

/** A thing with the relations at it: references last, otherwise the latest first. */
export interface RelatedThing extends Visited {
  readonly id: string;
  readonly relations: KnownRelation[];
  /** Those to it by which the knowledge base can speak. */
  readonly knowledge: KnownRelation[];
}

/** A relation without what is said of it. */
export interface KnownRelation extends Visited {
  /** The number of its row, which has the rest. */
  readonly row: number;
  readonly from: RelatedThing;
  readonly predicate: string;
  readonly to: RelatedThing;
  readonly validFrom: string;
  /** In milliseconds. */
  readonly start: number;
  end: number;
  /** Whether the knowledge base speaks by it. */
  isKnowledge: boolean;
}

const speaking = ['APPLIES_TO', 'SUPERSEDES', 'SUPPORTS', 'CONTRADICTS', 'REFERENCES'];

/** Keeps all relations in memory: three steps from a busy thing cross most of them, and the file takes half a second for it. */
export class KnownRelations {
  readonly changed: ChangedRows;
  readonly #things = new Map<string, RelatedThing>();
  readonly #relations = new Map<number, KnownRelation>();

  constructor(private readonly database: Database) {
    this.changed = new ChangedRows(database, (ids) => this.#read(ids));
  }

  at(id: string): RelatedThing {
    this.changed.catchUp();
    return this.#thing(id);
  }

  #thing(id: string): RelatedThing {
    const known = this.#things.get(id);
    if (known) return known;
    const thing = { id, relations: [], knowledge: [], visit: 0 };
    this.#things.set(id, thing);
    return thing;
  }

  /** Those that begin at these things. */
  #read(ids: string | undefined): void {
    if (ids === undefined) {
      this.#things.clear();
      this.#relations.clear();
    }
    // One text, since rows take longer to hand over than to find.
    const found = this.database.get<{ rows: string }>(
      `SELECT json_group_array(json_array(r.rowid, r.from_id, r.predicate, r.to_id, r.valid_from, r.valid_to,
         r.predicate IN (SELECT value FROM json_each(?)) AND 'knowledge-base' = (
           SELECT k.domain FROM ontology_entities e JOIN ontology_kinds k ON k.kind = e.kind WHERE e.id = r.from_id))) AS rows
       FROM ontology_relations r ${ids === undefined ? '' : 'WHERE r.from_id IN (SELECT value FROM json_each(?))'}`,
      ...[JSON.stringify(speaking), ...(ids === undefined ? [] : [ids])],
    );
    const grown = new Set<RelatedThing>();
    for (const [row, fromId, predicate, toId, validFrom, validTo, isKnowledge] of JSON.parse(found?.rows ?? '[]')) {
      const end = validTo === null ? Number.POSITIVE_INFINITY : Date.parse(validTo);
      const known = this.#relations.get(row);
      if (known) {
        Object.assign(known, { end, isKnowledge: isKnowledge === 1 });
        continue;
      }
      const [from, to] = [this.#thing(fromId), this.#thing(toId)];
      const start = Date.parse(validFrom);
      const relation = { row, from, predicate, to, validFrom, start, end, isKnowledge: isKnowledge === 1, visit: 0 };
      this.#relations.set(row, relation);
      from.relations.push(relation);
      if (to !== from) to.relations.push(relation);
      if (speaking.includes(predicate)) to.knowledge.push(relation);
      grown.add(from).add(to);
    }
    for (const { relations } of grown) relations.sort(inOrder);
  }
}

const inOrder = (left: KnownRelation, right: KnownRelation): number =>
  Number(left.predicate === 'REFERENCES') - Number(right.predicate === 'REFERENCES') ||
  compareUnits(right.validFrom, left.validFrom) ||
  compareUnits(left.from.id, right.from.id) ||
  compareUnits(left.predicate, right.predicate) ||
  compareUnits(left.to.id, right.to.id);
