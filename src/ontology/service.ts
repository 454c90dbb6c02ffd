import type { AgentContext } from '../contracts/agents/agent-context.js';
import type { ConnectionBindingsSchema } from '../contracts/connections/connection-bindings.js';

/** Which part of the knowledge graph a task is about. */
export interface OntologyRoute {
  readonly source: 'category-match' | 'alias-match' | 'kivo' | 'skill-or-tool';
  readonly reason?: string;
  /** Goes into the prompt. */
  readonly injectedContext: string | null;
  readonly catalogRequest?: AgentContext['ontologyCatalogRequest'];
}

/** What the host asks of the selected workspace's knowledge graph. None of it creates the graph. */
export interface WorkspaceOntology {
  exists(): Promise<boolean>;
  /** The accounts whose data it holds. */
  connectionSources(): Promise<ConnectionBindingsSchema>;
  /** With account data in play, neither the hosted chooser nor the catalogue for the model takes part. */
  route(task: string, agentId: string, hasAccountData: boolean): Promise<OntologyRoute>;
}

/** None without a graph. */
export const ontologySources = async (ontology: WorkspaceOntology): Promise<ConnectionBindingsSchema> =>
  (await ontology.exists()) ? ontology.connectionSources() : [];

/** Stands in where no graph is kept. */
export const noOntology: WorkspaceOntology = {
  exists: async () => false,
  connectionSources: async () => [],
  route: async () => ({ source: 'skill-or-tool', reason: 'empty-ontology', injectedContext: null }),
};
