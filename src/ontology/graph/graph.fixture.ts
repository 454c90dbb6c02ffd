import type { z } from 'zod';
import { ontology } from '../../contracts/ontology/ontology.js';
import { type OntologyCaller, type OntologyData, type OntologyOperation, OntologyStore } from './store.js';

type Sent<Id extends OntologyOperation> = z.input<(typeof ontology)[Id]['input']>;

/** A graph in memory that is asked as the application's users ask it. */
export class TestGraph {
  constructor(readonly store = OntologyStore.createInMemory()) {}

  ask<Id extends OntologyOperation>(operation: Id, input: Sent<Id>, caller?: OntologyCaller): OntologyData<Id> {
    const { input: schema, reply } = ontology[operation];
    const data = this.store.invoke(operation, schema.parse(input) as never, caller);
    reply.parse(data);
    return data;
  }

  /** Things by their ids; the kind stands before the colon. */
  add(...ids: string[]): void {
    this.ask('ontology.upsert', { entities: ids.map((id) => ({ id, kind: id.replace(/:.*/, ''), name: id })) });
  }

  /** As in `relate('site:a MANAGES device:1', { validFrom })`. */
  relate(relation: string, more: Partial<NonNullable<Sent<'ontology.upsert'>['relations']>[number]> = {}) {
    const [fromId = '', predicate = '', toId = ''] = relation.split(' ');
    const relations = [{ fromId, predicate, toId, provenance: { source: 'test' }, ...more }];
    return this.ask('ontology.upsert', { relations });
  }

  /** From one thing, without what is said of it. */
  from(startEntityId: string, more: Partial<Sent<'ontology.traverse'>> = {}) {
    return this.ask('ontology.traverse', { startEntityId, ...more });
  }
}
