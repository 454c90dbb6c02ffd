import type { AgentRecordSchema } from '../contracts/agents/agent.js';
import type { IconRefreshSchema } from '../contracts/agents/agents.js';
import { Refusal } from '../contracts/operation.js';
import type { Kivo } from '../models/service.js';
import { pickAgentIcon } from './icon-choice.js';
import type { AgentStore } from './store/agent-store.js';
import { requireRevision } from './store/registry.js';

/** Gives the user's agents their icons, chosen by the hosted service. System agents have avatars of their own. */
export interface AgentIcons {
  /** Looks for an icon in the background, for an agent without one. It delays nobody and fails in silence. */
  fill(agent: AgentRecordSchema): void;
  /** Looks for another icon, at the user's request. */
  refresh(agentId: string, expectedRevision: number): Promise<IconRefreshSchema>;
}

/** `changed` hears of every agent that got an icon. */
export function createAgentIcons(
  kivo: Kivo,
  agents: Pick<AgentStore, 'get' | 'setIcon'>,
  changed: (agentId: string) => void,
): AgentIcons {
  const fillNow = async (agent: AgentRecordSchema) => {
    const { icon } = await pickAgentIcon(kivo, agent);
    if (icon && (await agents.setIcon(agent.id, agent.revision, icon, true))) changed(agent.id);
  };

  return {
    fill: (agent) => {
      if (!kivo.enabled || agent.ownership !== 'user' || agent.icon) return;
      fillNow(agent).catch(() => {}); // the agent may be gone by now, and it works as well without an icon
    },
    refresh: async (agentId, expectedRevision) => {
      const agent = await agents.get(agentId);
      if (agent.ownership === 'system') {
        throw new Refusal('AGENT_PROTECTED', 'System Agents keep their fixed avatar.');
      }
      requireRevision(agent, expectedRevision);
      const { icon, reason } = await pickAgentIcon(kivo, agent);
      if (!icon) return { agentId, revision: agent.revision, icon: agent.icon, refreshed: false, reason };
      const saved = await agents.setIcon(agentId, expectedRevision, icon, false);
      if (!saved) {
        throw new Refusal('AGENT_CONFLICT', 'Agent changed during icon refresh. Inspect it and retry.');
      }
      changed(agentId);
      return { agentId, revision: saved.revision, icon: saved.icon, refreshed: true, reason: null };
    },
  };
}
