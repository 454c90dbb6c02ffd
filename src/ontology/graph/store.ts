import type { z } from 'zod';
import { VOPRA_CONNECTION_ID } from '../../contracts/connections/account.js';
import type { ConnectionBindingsSchema } from '../../contracts/connections/connection-bindings.js';
import type { ontology } from '../../contracts/ontology/ontology.js';
import { Database } from '../../kernel/database/database.js';
import { candidatePage, candidatesAfterEntity } from './candidates.js';
import { connectionSources, retainConnectionSources } from './connection-sources.js';
import { fitsReply } from './fitting.js';
import { KnownEntities } from './known-entities.js';
import { KnownRelations } from './known-relations.js';
import { observe } from './observe.js';
import { resolve } from './resolve.js';
import { schema } from './schema.js';
import { search } from './search.js';
import { TABLES } from './tables.js';
import { checkWhole } from './text-checks.js';
import { traverse } from './traverse.js';
import { upsert } from './upsert.js';
import { seedVocabulary } from './vocabulary.js';

export type OntologyOperation = keyof typeof ontology;
export type OntologyInput<Id extends OntologyOperation> = z.output<(typeof ontology)[Id]['input']>;
export type OntologyData<Id extends OntologyOperation> = z.output<(typeof ontology)[Id]['reply']>;

/** The run of an agent that asks. The user's own requests have none. */
export interface OntologyCaller {
  /** Signs what is written. */
  readonly executionId?: string | undefined;
  /** The accounts whose data can be in what is written. */
  readonly connectionSources?: ConnectionBindingsSchema | undefined;
  /** The request whose candidates the run knows the first of; a traversal brings the next ones along. */
  readonly catalogRequest?: string | undefined;
}

type Answers = {
  readonly [Id in OntologyOperation]: (input: OntologyInput<Id>, caller: OntologyCaller) => OntologyData<Id>;
};

/** An open graph. It lives in a thread, since every call waits for its file. */
export class OntologyStore {
  readonly known: KnownEntities;
  readonly #relations: KnownRelations;

  /** Expects a database that is prepared. */
  constructor(readonly database: Database) {
    this.known = new KnownEntities(database);
    this.#relations = new KnownRelations(database);
  }

  static createInMemory(): OntologyStore {
    const database = new Database(':memory:');
    OntologyStore.prepare(database);
    return new OntologyStore(database);
  }

  /** Gives a database what every graph has. */
  static prepare(database: Database): void {
    database.define('lower_case', (text: string | null) => text?.toLowerCase() ?? null);
    database.transaction(() => database.script(TABLES));
    seedVocabulary(database);
    markImportedData(database);
  }

  close(): void {
    this.database.close();
  }

  connectionSources(): ConnectionBindingsSchema {
    return connectionSources(this.database);
  }

  retainConnectionSources(sources: ConnectionBindingsSchema): void {
    this.database.transaction(() => retainConnectionSources(this.database, sources));
  }

  invoke<Id extends OntologyOperation>(
    operation: Id,
    input: OntologyInput<Id>,
    caller: OntologyCaller = {},
  ): OntologyData<Id> {
    return this.#answers[operation](input, caller);
  }

  readonly #answers: Answers = {
    'ontology.schema': (input, caller) => {
      if (input.action === 'inspect') return schema(this.database, input);
      const description = this.#write(caller, input, () => schema(this.database, input));
      this.known.changed.addAll();
      this.#relations.changed.addAll();
      return description;
    },
    'ontology.resolve': (input) => resolve(this.database, input),
    'ontology.upsert': (input, caller) => {
      const receipt = this.#write(caller, input, () => upsert(this.database, input, caller.executionId));
      this.known.changed.add(receipt.upsertedEntityIds);
      this.#relations.changed.add([...receipt.upsertedEntityIds, ...input.relations.map(({ fromId }) => fromId)]);
      return receipt;
    },
    'ontology.observe': (input, caller) =>
      this.#write(caller, input, () => observe(this.database, input, caller.executionId)),
    'ontology.traverse': (input, { catalogRequest }) => {
      const found = traverse(this.database, this.#relations, input);
      if (catalogRequest === undefined) return found;
      const active = this.known.listActiveEntitiesForRouting();
      const nextCandidates = candidatesAfterEntity(catalogRequest, found.root.id, active);
      const continued = { ...found, nextCandidates };
      return nextCandidates && fitsReply(continued) ? continued : found;
    },
    'ontology.candidates': (input) => candidatePage(input, this.known.listActiveEntitiesForRouting()),
    'ontology.search': (input) => search(this.database, input),
  };

  /** Writes something: the accounts whose data is in it count as soon as it is there. */
  #write<Receipt>({ connectionSources = [] }: OntologyCaller, input: object, work: () => Receipt): Receipt {
    checkWhole(input);
    return this.database.transaction(() => {
      const receipt = work();
      retainConnectionSources(this.database, connectionSources);
      return receipt;
    });
  }
}

/** Network data was written by programs that note no accounts. */
function markImportedData(database: Database): void {
  const imported = database.get(
    `SELECT 1 FROM ontology_aliases WHERE namespace = 'vopra' UNION ALL
     SELECT 1 FROM ontology_observations WHERE provenance_json LIKE '%vopra-s%'
       AND json_extract(provenance_json, '$.source') IN ('vopra-snapshot', 'vopra-syslog') LIMIT 1`,
  );
  if (!imported) return;
  const vopra = { connectionId: VOPRA_CONNECTION_ID, capabilities: ['vopra.manage'] };
  database.transaction(() => retainConnectionSources(database, [vopra]));
}
