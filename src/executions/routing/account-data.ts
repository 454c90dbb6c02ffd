import { ontologySources, type WorkspaceOntology } from '../../ontology/service.js';
import { type AccountTraces, abilityOf } from '../../traces/service.js';
import type { AgentRuntime } from '../agent-runtime.js';
import { type CandidateServices, presentAgents } from './candidates.js';

export interface AccountDataServices extends CandidateServices {
  readonly runtime: Pick<AgentRuntime, 'connectionContext'>;
  readonly ontology: WorkspaceOntology;
  readonly traces: Pick<AccountTraces, 'among'>;
}

/** Whether data of connected accounts could be in what a chooser would see of this request and its candidates. */
export async function mayShowAccountData(services: AccountDataServices, executionId: string): Promise<boolean> {
  const { runtime, ontology, traces } = services;
  if (runtime.connectionContext(executionId)?.connectionSources?.length) return true;
  const agents = await presentAgents(services);
  if (agents.some(({ connectionSources }) => connectionSources?.length)) return true;
  if ((await traces.among(new Set(agents.map(({ id }) => abilityOf(id))))).size > 0) return true;
  return (await ontologySources(ontology).catch(() => [])).length > 0; // a graph that cannot be read shows nothing
}
