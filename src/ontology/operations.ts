import type { AgentContext } from '../contracts/agents/agent-context.js';
import type { Call } from '../contracts/call.js';
import { ontology as family } from '../contracts/ontology/ontology.js';
import { serve } from '../contracts/serve.js';
import type { OntologyCaller } from './graph/store.js';
import type { WorkspaceOntology } from './service.js';

export interface OntologyHandlerServices {
  readonly ontology: Pick<WorkspaceOntology, 'invoke'>;
  readonly runtime: {
    connectionContext(executionId: string): Pick<AgentContext, 'ontologyCatalogRequest'> | undefined;
  };
}

export function ontologyHandlers({ ontology, runtime }: OntologyHandlerServices) {
  const callerOf = ({ agent }: Call): OntologyCaller => {
    if (!agent) return {};
    const { administers, executionId, connectionSources } = agent;
    if (administers) return { connectionSources }; // it acts for the user, who signs nothing
    const catalogRequest = runtime.connectionContext(executionId)?.ontologyCatalogRequest;
    return { connectionSources, executionId, catalogRequest };
  };
  return serve(family, {
    'ontology.schema': (input, call) => ontology.invoke('ontology.schema', input, callerOf(call)),
    'ontology.resolve': (input) => ontology.invoke('ontology.resolve', input),
    'ontology.upsert': (input, call) => ontology.invoke('ontology.upsert', input, callerOf(call)),
    'ontology.observe': (input, call) => ontology.invoke('ontology.observe', input, callerOf(call)),
    'ontology.traverse': (input, call) => ontology.invoke('ontology.traverse', input, callerOf(call)),
    'ontology.candidates': (input) => ontology.invoke('ontology.candidates', input),
    'ontology.search': (input) => ontology.invoke('ontology.search', input),
  });
}
