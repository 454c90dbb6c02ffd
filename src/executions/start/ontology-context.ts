import {
  type ConnectionBindingsSchema,
  mergeConnectionSources,
} from '../../contracts/connections/connection-bindings.js';
import type { AgentDemand } from './demand.js';

const HINT =
  'Workspace ontology records are available. For questions about workspace entities, search them with voprascli ontology.search before asking for files or saying the information is missing. Use a short keyword; if needed, broaden the search or list entities by kind and inspect relevant matches.';

/** What the workspace knows of the things that the task is about, and the accounts whose data the run has then. A run must not fail for want of it. */
export async function findOntologyContext(
  { services: { ontology }, agent }: AgentDemand,
  task: string,
  { sources, mayHear }: { readonly sources: ConnectionBindingsSchema; readonly mayHear: () => Promise<boolean> },
) {
  const nothing = { sources, context: {} };
  if (agent.ontologyAccess === 'none' || agent.coding || task.trim() === '') return nothing;
  try {
    if (agent.id !== 'create-agent' && !(await ontology.exists())) return nothing;
    const recorded = await ontology.connectionSources();
    if (recorded.length > 0 && !(await mayHear())) return nothing;
    const accounts = [recorded, sources, agent.connectionSources ?? []];
    const hasAccountData = accounts.some(({ length }) => length > 0);
    const route = await ontology.route(task, agent.id, hasAccountData);
    const isOpen = route.source === 'skill-or-tool';
    const hint = isOpen && route.reason !== 'empty-ontology' ? HINT : undefined;
    return {
      sources: route.injectedContext === null ? sources : mergeConnectionSources(sources, recorded),
      context: {
        ontologyContextBlock: route.injectedContext ?? hint,
        ontologyCatalogRequest: isOpen ? route.catalogRequest : undefined,
      },
    };
  } catch (error) {
    console.error(`The run of ${agent.id} begins without context from the workspace ontology:`, error);
    return nothing;
  }
}
