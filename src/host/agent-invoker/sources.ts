import {
  type ConnectionBindingsSchema,
  mergeConnectionSources,
} from '../../contracts/connections/connection-bindings.js';
import { Refusal } from '../../contracts/operation.js';
import { type Work, workOf } from '../../executions/service.js';
import { ontologySources } from '../../ontology/service.js';
import type { Asking } from './asking.js';

type Sources = ConnectionBindingsSchema;

const merged = (lists: readonly (Sources | undefined)[]): Sources =>
  lists.reduce<Sources>((all, sources = []) => mergeConnectionSources(all, sources), []);

/** The accounts whose data the run has seen so far. */
export const sourcesOfRun = ({ run }: Asking): Sources => run.agentContext?.connectionSources ?? [];

/** Of the published files that the request would list. */
async function sourcesOfOutputs({ operation, input, run, services }: Asking): Promise<Sources> {
  const { outputDirectory: root, workspaceDirectory: workspace } = run;
  if (!root || !workspace || !/^output\.(list|stat)$/.test(operation)) return [];
  const path = [input.path, input.directory].find((value) => typeof value === 'string');
  return services.outputs.connectionSources({ workspace, configured: root }, path);
}

/** Shows what one run has made. Everything else tells names, or what belongs to an agent. */
const showsWork = /^output\.(read|preview)$|^execution\.(output|status|inspect|cancel)$/;

/** The accounts whose data can be in what the request shows or takes along. */
export async function sourcesOfRequest(asking: Asking): Promise<Sources> {
  const { operation, isMutation, writesOntology, services, run } = asking;
  const own = sourcesOfRun(asking);
  if (operation.startsWith('ontology.')) {
    return merged([await ontologySources(services.ontology), writesOntology ? own : []]);
  }
  if (showsWork.test(operation)) return sourcesOfWork(asking);
  if (isMutation) return own;
  const listed = await sourcesOfList(asking);
  if (services.vopra.available()) return listed;
  const showsTexts =
    operation.startsWith('resources.') && listed.length > 0 && (await services.earlierWork.mayHear(run));
  return showsTexts ? listed : services.earlierWork.seenInList(run, listed);
}

/** Of what runs have made, and the request would show or list. */
export async function sourcesOfWork(asking: Asking): Promise<Sources> {
  if (showsWork.test(asking.operation)) return merged((await worksIn(asking)).map(({ sources }) => sources));
  return asking.services.earlierWork.seenInList(asking.run, await sourcesOfOutputs(asking));
}

async function sourcesOfList(asking: Asking): Promise<Sources> {
  const { operation } = asking;
  if (operation.startsWith('output.')) return sourcesOfOutputs(asking);
  if (/^agents\.(specialists|list|validate)$/.test(operation)) return []; // their texts are the user's own
  return /^(agents|resources|schedules)\.|^execution\.list$/.test(operation) ? sourcesOfAgents(asking) : [];
}

/** Throws what the agent is told when the request would show it the data of accounts that it does not have. */
export async function refuseWorkOfOthers(asking: Asking): Promise<void> {
  if (!showsWork.test(asking.operation)) return;
  const refusal = await asking.services.earlierWork.refusalOf(asking.run, await worksIn(asking));
  if (refusal !== undefined) throw new Refusal('AGENT_PROTECTED', refusal);
}

/** What the request would show; nothing when it is not there, which the operation tells. */
async function worksIn({ operation, input, contract, run, services }: Asking): Promise<readonly Work[]> {
  const asked = contract?.input.safeParse(input); // the operation takes an id with blanks around it, for one
  if (!asked?.success) return [];
  const { path, executionId } = asked.data as { readonly path?: string; readonly executionId?: string };
  if (operation.startsWith('output.')) {
    const { outputDirectory: configured, workspaceDirectory: workspace } = run;
    if (!configured || !workspace || path === undefined) return [];
    return (await services.outputs.published({ workspace, configured }, path)).map(workOf);
  }
  const id = executionId ?? services.runtime.status().id;
  try {
    const { connectionSources, outcome } = await services.records.find(id);
    const sources = merged([connectionSources, services.runtime.connectionContext(id)?.connectionSources]); // its record can lag
    return [{ sources, makers: [outcome.target.id], executionId: id }];
  } catch (error) {
    if (error instanceof Refusal && error.code === 'AGENT_NOT_FOUND') return [];
    throw error;
  }
}

async function sourcesOfAgents({ input: { agentId }, services: { agents } }: Asking): Promise<Sources> {
  const shown = typeof agentId === 'string' ? [await agents.get(agentId)] : await agents.list();
  return merged(shown.map(({ connectionSources }) => connectionSources));
}
