import { join } from 'node:path';
import type { AvailableConnection } from '../../connections/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { ConnectionBindingsSchema } from '../../contracts/connections/connection-bindings.js';
import { atomicFile } from '../../kernel/atomic-file.js';
import { entryAt } from '../../kernel/managed-path.js';
import { mapsAsObjects } from '../../kernel/records.js';
import { type Registry, revisedAgent, withAgents } from './registry.js';
import type { RegistryAccess } from './registry-file.js';
import { defaultSelection } from './system-agents.js';

/** Every request about agents begins with this question, and a registry never changes. */
const complete = new WeakSet<Registry>();

/** Whether there is anything to do for `initializeSelections`. */
export function lacksSelections(registry: Registry): boolean {
  if (complete.has(registry)) return false;
  const { agents, resourceSelectionVersion } = registry;
  // No agents means no registry yet, or one that is away for a moment: an empty one must not take its place.
  const lacks =
    agents.length > 0 && (resourceSelectionVersion !== 2 || agents.some((agent) => !agent.resourceSelection));
  if (!lacks) complete.add(registry);
  return lacks;
}

/**
 * Gives every agent that has none a selection of what it could use so far. Once for each workspace, accounts whose
 * connector is off also leave the selections that exist; the registry as it was before is kept beside it.
 */
export async function initializeSelections(
  registry: RegistryAccess,
  plugins: readonly string[],
  connections: readonly AvailableConnection[],
): Promise<void> {
  await registry.revise(async (current) => {
    if (!lacksSelections(current)) return current;
    const due = current.resourceSelectionVersion !== 2;
    if (due) await keepBackup(registry.root, current);
    const changed = current.agents.flatMap((agent) => {
      if (!agent.resourceSelection) return [withFirstSelection(agent, plugins, connections)];
      return due ? withoutDisabledConnectors(agent, agent.resourceSelection, connections) : [];
    });
    return { ...withAgents(current, changed), resourceSelectionVersion: 2 };
  });
}

async function keepBackup(root: string, registry: Registry): Promise<void> {
  const path = join(root, '.ruravo', 'agents.before-resource-selection-v2.json');
  if (!(await entryAt(path))) await atomicFile(path, JSON.stringify(registry, mapsAsObjects));
}

function withFirstSelection(
  agent: AgentRecordSchema,
  plugins: readonly string[],
  available: readonly AvailableConnection[],
): AgentRecordSchema {
  const connections: ConnectionBindingsSchema = available.flatMap(({ connectionId, connectorId, capabilities }) => {
    if (!agent.enabledConnectors.includes(connectorId)) return [];
    const assigned = agent.connections?.find((binding) => binding.connectionId === connectionId);
    const kept = capabilities.filter((id) => !agent.connections || assigned?.capabilities.includes(id));
    return kept.length > 0 ? [{ connectionId, capabilities: kept }] : [];
  });
  return revisedAgent(agent, { resourceSelection: { ...defaultSelection(agent), plugins: [...plugins], connections } });
}

function withoutDisabledConnectors(
  agent: AgentRecordSchema,
  selection: NonNullable<AgentRecordSchema['resourceSelection']>,
  available: readonly AvailableConnection[],
): AgentRecordSchema[] {
  const connections = selection.connections.filter(({ connectionId }) => {
    const connector = available.find((connection) => connection.connectionId === connectionId)?.connectorId;
    return connector === undefined || agent.enabledConnectors.includes(connector);
  });
  if (connections.length === selection.connections.length) return [];
  return [revisedAgent(agent, { resourceSelection: { ...selection, connections } })];
}
