import type { ConnectionBindingsSchema } from '../contracts/connections/connection-bindings.js';
import { keepDatabase } from '../kernel/database/kept-database.js';
import { threadWork } from '../kernel/threads/thread-work.js';
import { type OntologyCaller, type OntologyInput, type OntologyOperation, OntologyStore } from './graph/store.js';
import { planRoute, type RouteTerms } from './routing/plan-route.js';
import { formatInjectedSubgraph } from './routing/subgraph-block.js';

const databaseAt = keepDatabase([], OntologyStore.prepare);
let store: OntologyStore | undefined;

/** Opens the graph with the first call, and anew when another file or none stands in its place. */
async function storeAt(path: string): Promise<OntologyStore> {
  const database = await databaseAt(path);
  if (store?.database !== database) store = new OntologyStore(database);
  return store;
}

/** The path is the same in every call: each workspace has its own thread. */
export const work = threadWork({
  invoke: async <Id extends OntologyOperation>(
    path: string,
    operation: Id,
    input: OntologyInput<Id>,
    caller: OntologyCaller,
  ) => (await storeAt(path)).invoke(operation, input, caller),
  connectionSources: async (path: string) => (await storeAt(path)).connectionSources(),
  retainConnectionSources: async (path: string, sources: ConnectionBindingsSchema) =>
    (await storeAt(path)).retainConnectionSources(sources),
  planRoute: async (path: string, task: string, terms: RouteTerms) => planRoute(await storeAt(path), task, terms),
  formatInjectedSubgraph: async (path: string, entityId: string, routing: string) =>
    formatInjectedSubgraph(await storeAt(path), entityId, routing),
});
