import {
  type ConnectionBindingsSchema,
  mergeConnectionSources,
} from '../../contracts/connections/connection-bindings.js';
import { Refusal } from '../../contracts/operation.js';
import { ontologySources } from '../../ontology/service.js';
import type { Asking } from './asking.js';

type Sources = ConnectionBindingsSchema;

const merged = (lists: readonly (Sources | undefined)[]): Sources =>
  lists.reduce<Sources>((all, sources = []) => mergeConnectionSources(all, sources), []);

/** The accounts whose data the run has seen so far. */
export const sourcesOfRun = ({ run }: Asking): Sources => run.agentContext?.connectionSources ?? [];

/** Of the published files that the request would show. */
export async function sourcesOfOutputs({ operation, input, run, services }: Asking): Promise<Sources> {
  const { outputDirectory: root, workspaceDirectory: workspace } = run;
  if (!root || !workspace || !/^output\.(read|preview|list|stat)$/.test(operation)) return [];
  const path = [input.path, input.directory].find((value) => typeof value === 'string');
  return services.outputs.connectionSources({ workspace, configured: root }, path);
}

/** The accounts whose data can be in what the request shows or takes along. */
export async function sourcesOfRequest(asking: Asking): Promise<Sources> {
  const { operation, isMutation, writesOntology, services } = asking;
  const own = sourcesOfRun(asking);
  if (operation.startsWith('ontology.')) {
    return merged([await ontologySources(services.ontology), writesOntology ? own : []]);
  }
  if (isMutation) return own;
  if (operation.startsWith('output.')) return sourcesOfOutputs(asking);
  if (/^execution\.(?!list$)/.test(operation)) return sourcesOfExecution(asking);
  if (/^agents\.(specialists|list|validate)$/.test(operation)) return []; // their texts are the user's own
  return /^(agents|resources|schedules)\.|^execution\.list$/.test(operation) ? sourcesOfAgents(asking) : [];
}

async function sourcesOfExecution({ input: { executionId }, services }: Asking): Promise<Sources> {
  const id = typeof executionId === 'string' ? executionId : services.runtime.status().id;
  try {
    return (await services.records.find(id)).connectionSources ?? [];
  } catch (error) {
    if (error instanceof Refusal && error.code === 'AGENT_NOT_FOUND') return []; // the operation tells of it
    throw error;
  }
}

async function sourcesOfAgents({ input: { agentId }, services: { agents } }: Asking): Promise<Sources> {
  const shown = typeof agentId === 'string' ? [await agents.get(agentId)] : await agents.list();
  return merged(shown.map(({ connectionSources }) => connectionSources));
}
