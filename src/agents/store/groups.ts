import { randomUUID } from 'node:crypto';
import type {
  AgentGroupSaveSchema,
  AgentGroupsSchema,
  AgentOrganizeSchema,
} from '../../contracts/agents/organization.js';
import { hasRepeats } from '../../contracts/identifiers.js';
import { Refusal } from '../../contracts/operation.js';
import { type Registry, requireRevision, requireSaved, revisedAgent, selectAgent, withAgents } from './registry.js';

const gone = () => new Refusal('AGENT_NOT_FOUND', 'Group no longer exists. Reload groups.');

/** The registry with one group made, changed, moved or dissolved. */
export function withGroupChange(registry: Registry, { expectedRevision, change }: AgentGroupSaveSchema): Registry {
  requireSaved(registry);
  const { revision, groups } = registry.organization;
  if (revision !== expectedRevision) throw new Refusal('AGENT_CONFLICT', 'Groups changed. Reload and retry.');
  const next = { ...registry, organization: { revision: revision + 1, groups: changedGroups(groups, change) } };
  if (change.action !== 'delete') return next;
  const members = registry.agents.filter(({ groupId }) => groupId === change.groupId);
  return withAgents(
    next,
    members.map((agent) => revisedAgent(agent, { groupId: null })),
  );
}

type Groups = AgentGroupsSchema['groups'];

function changedGroups(groups: Groups, change: AgentGroupSaveSchema['change']): Groups {
  if (change.action === 'reorder') {
    const ordered = change.groupIds.flatMap((id) => groups.filter((group) => group.id === id));
    if (ordered.length !== groups.length || hasRepeats(change.groupIds)) {
      throw new Refusal('AGENT_INVALID', 'Supply each existing group exactly once.');
    }
    return ordered;
  }
  if (change.action === 'delete') {
    if (!groups.some(({ id }) => id === change.groupId)) throw gone();
    return groups.filter(({ id }) => id !== change.groupId);
  }

  const id = change.action === 'rename' ? change.groupId : randomUUID();
  const name = change.name.toLowerCase();
  if (groups.some((group) => group.id !== id && group.name.toLowerCase() === name)) {
    throw new Refusal('AGENT_INVALID', 'A group with this name already exists.');
  }
  const fields = { name: change.name, ...(change.icon !== undefined && { icon: change.icon }) };
  if (change.action === 'rename') {
    if (!groups.some((group) => group.id === id)) throw gone();
    return groups.map((group) => (group.id === id ? { ...group, ...fields } : group));
  }
  if (groups.length >= 20) throw new Refusal('AGENT_INVALID', 'The workspace supports up to 20 groups.');
  return [...groups, { id, ...fields }];
}

/** The registry with all of these agents moved or marked; one that cannot be stops it for all. */
export function withAgentsOrganized(registry: Registry, { agents, patch }: AgentOrganizeSchema): Registry {
  if (new Set(agents.map(({ agentId }) => agentId)).size < agents.length) {
    throw new Refusal('AGENT_INVALID', 'Select each Agent once.');
  }
  const { groupId, favorite } = patch;
  if (groupId && !registry.organization.groups.some(({ id }) => id === groupId)) throw gone();
  const selected = agents.map(({ agentId, expectedRevision }) => {
    const agent = selectAgent(registry, agentId);
    requireRevision(agent, expectedRevision, 'An Agent changed. Reload and retry; nothing was moved.');
    if (agent.ownership === 'system' && groupId !== undefined) {
      throw new Refusal('AGENT_PROTECTED', 'System Agents stay in System Agents; you can favorite them.');
    }
    return agent;
  });
  const change = { ...(groupId !== undefined && { groupId }), ...(favorite !== undefined && { favorite }) };
  return withAgents(
    registry,
    selected.map((agent) => revisedAgent(agent, change)),
  );
}
