import { AgentRecordSchema } from '../../../contracts/agents/agent.js';
import type { ResourceEntrySchema } from '../../../contracts/agents/resources.js';
import type { ToolsStatusSchema } from '../../../contracts/executions/tools.js';
import { ask, type Bridge } from '../../shared/bridge.js';
import { pagesOf, readPages } from '../../shared/read-pages.js';

/** An agent as it is saved, all parts of the same revision. */
export interface AgentDetails {
  agent: AgentRecordSchema;
  resources: readonly ResourceEntrySchema[];
  /** The text of its AGENTS.md. */
  instructions: string;
  tools: ToolsStatusSchema;
}

export async function readDetails(api: Bridge, agentId: string, signal: AbortSignal): Promise<AgentDetails> {
  const agent = AgentRecordSchema.parse(JSON.parse(await readPages(api, 'agents.inspect', { agentId }, signal)));
  const resources: ResourceEntrySchema[] = [];
  const incomplete = 'Resource list is incomplete. Please retry.';
  for await (const page of pagesOf(api, 'resources.list', { agentId }, { signal, incomplete })) {
    resources.push(...page.resources);
  }
  const file = resources.find(({ path }) => path === 'AGENTS.md');
  const [instructions, tools] = await Promise.all([
    file ? readResource(api, agentId, file, signal) : '',
    ask(api, 'tools.status', {}),
  ]);
  await ask(api, 'agents.inspect', { agentId, expectedRevision: agent.revision }); // refused when it has changed
  return { agent, resources, instructions, tools };
}

export const readResource = (
  api: Bridge,
  agentId: string,
  { path, sha256 }: Pick<ResourceEntrySchema, 'path' | 'sha256'>,
  signal?: AbortSignal,
): Promise<string> => readPages(api, 'resources.read', { agentId, path, expectedHash: sha256 }, signal);
