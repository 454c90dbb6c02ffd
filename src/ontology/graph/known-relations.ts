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
  /** The relations to the thing by which the knowledge base can speak, as they were written. */
  readonly knowledge: KnownRelation[];
  /** Both lists have all that there are. */
  isComplete: boolean;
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
  /** Whether the knowledge base speaks by the relation. */
  isKnowledge: boolean;
}

const speaking = ['APPLIES_TO', 'SUPERSEDES', 'SUPPORTS', 'CONTRADICTS', 'REFERENCES'];

/** From so many things on, it is quicker to read all relations than those at each. */
const MANY = 500;
const FROM_THESE = 'WHERE r.from_id IN (SELECT value FROM json_each(?2))';

/**
 * Keeps the relations in memory that somebody has come by: three steps from a busy thing cross most of a graph, and the
 * file takes half a second for it.
 */
export class KnownRelations {
  readonly changed: ChangedRows;
  readonly #things = new Map<string, RelatedThing>();
  readonly #relations = new Map<number, KnownRelation>();
  #isWhole = false;

  constructor(private readonly database: Database) {
    this.changed = new ChangedRows(database, (ids) => {
      if (ids === undefined) this.#forget();
      else this.#read(FROM_THESE, ids);
    });
  }

  at(id: string): RelatedThing {
    this.changed.catchUp();
    return this.#thing(id);
  }

  /** Reads what is not known yet of the relations at these things. */
  complete(things: readonly RelatedThing[]): void {
    const incomplete = things.filter((thing) => !thing.isComplete);
    if (incomplete.length === 0) return;
    if (incomplete.length < MANY) {
      const ids = JSON.stringify(incomplete.map(({ id }) => id));
      this.#read(`${FROM_THESE} OR r.to_id IN (SELECT value FROM json_each(?2))`, ids);
      for (const thing of incomplete) thing.isComplete = true;
    } else {
      this.#read('');
      this.#isWhole = true;
      for (const thing of this.#things.values()) thing.isComplete = true;
    }
  }

  #forget(): void {
    this.#things.clear();
    this.#relations.clear();
    this.#isWhole = false;
  }

  #thing(id: string): RelatedThing {
    const known = this.#things.get(id);
    if (known) return known;
    const thing = { id, relations: [], knowledge: [], isComplete: this.#isWhole, visit: 0 };
    this.#things.set(id, thing);
    return thing;
  }

  #read(which: string, ...ids: string[]): void {
    // One text, since rows take longer to hand over than to find.
    const found = this.database.get<{ rows: string }>(
      `SELECT json_group_array(json_array(r.rowid, r.from_id, r.predicate, r.to_id, r.valid_from, r.valid_to,
         r.predicate IN (SELECT value FROM json_each(?1)) AND 'knowledge-base' = (
           SELECT k.domain FROM ontology_entities e JOIN ontology_kinds k ON k.kind = e.kind WHERE e.id = r.from_id))) AS rows
       FROM ontology_relations r ${which}`,
      ...[JSON.stringify(speaking), ...ids],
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
    for (const { relations, knowledge } of grown) {
      relations.sort(inOrder);
      knowledge.sort((left, right) => left.row - right.row);
    }
  }
}

const inOrder = (left: KnownRelation, right: KnownRelation): number =>
  Number(left.predicate === 'REFERENCES') - Number(right.predicate === 'REFERENCES') ||
  compareUnits(right.validFrom, left.validFrom) ||
  compareUnits(left.from.id, right.from.id) ||
  compareUnits(left.predicate, right.predicate) ||
  compareUnits(left.to.id, right.to.id) ||
  left.row - right.row;
