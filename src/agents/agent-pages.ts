import type { AgentRecordSchema } from '../contracts/agents/agent.js';
import { type AgentListSchema, type AgentPageSchema, agentSummary } from '../contracts/agents/agent-list.js';
import type { AgentInspectSchema, AgentTextPageSchema } from '../contracts/agents/agents.js';
import { listPage, textPage } from '../kernel/pages.js';
import { requireRevision } from './store/registry.js';

export function agentPage(agents: readonly AgentRecordSchema[], page: AgentListSchema): AgentPageSchema {
  const { items, ...end } = listPage(agents, page, agentSummary);
  return { agents: items, ...end };
}

/** A part of the JSON text of all that is saved of the agent but its files. */
export function agentTextPage(
  agent: AgentRecordSchema,
  { offset, expectedRevision = agent.revision }: AgentInspectSchema,
): AgentTextPageSchema {
  requireRevision(agent, expectedRevision);
  // An icon changes without a new revision. At the end it moves nothing that a reader has passed already.
  const { harnessResources: _, icon, ...fields } = agent;
  return {
    agentId: agent.id,
    revision: agent.revision,
    ...textPage(JSON.stringify({ ...fields, icon }), offset, { units: 800 }),
  };
}
