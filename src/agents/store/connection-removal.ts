import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { type Registry, requireRevision, revisedAgent, selectAgent, withAgents } from './registry.js';

/** An agent as the user saw it when agreeing to the removal of an account. */
export interface AffectedAgent {
  readonly id: string;
  readonly revision: number;
  /** No other account of the agent needs the connector. */
  readonly removeConnector: boolean;
}

/** The registry without the account: its agents keep a note of what they had. One that has changed stops it for all. */
export function withoutConnection(
  registry: Registry,
  connectionId: string,
  connectorId: string,
  affected: readonly AffectedAgent[],
): Registry {
  if (affected.length === 0) return registry;
  return withAgents(
    registry,
    affected.map(({ id, revision, removeConnector }) => {
      const agent = selectAgent(registry, id);
      requireRevision(agent, revision, 'Agent changed during removal. Review the updated impact before retrying.');
      return detached(agent, connectionId, connectorId, removeConnector);
    }),
  );
}

function detached(
  agent: AgentRecordSchema,
  connectionId: string,
  connectorId: string,
  removeConnector: boolean,
): AgentRecordSchema {
  const { resourceSelection, connections = [], connectionRequirements = [], enabledConnectors } = agent;
  const others = <Binding extends { connectionId: string }>(bindings: Binding[]) =>
    bindings.filter((binding) => binding.connectionId !== connectionId);
  const removed = (resourceSelection?.connections ?? connections).find(
    (binding) => binding.connectionId === connectionId,
  );
  return revisedAgent(agent, {
    connections: others(connections),
    ...(resourceSelection && {
      resourceSelection: { ...resourceSelection, connections: others(resourceSelection.connections) },
    }),
    ...(removed && {
      connectionRequirements: [
        ...connectionRequirements.filter(({ sourceConnectionId }) => sourceConnectionId !== connectionId),
        { sourceConnectionId: connectionId, connectorId, capabilities: removed.capabilities },
      ].slice(-100),
    }),
    ...(removeConnector && { enabledConnectors: enabledConnectors.filter((id) => id !== connectorId) }),
    connectionConsent: null,
  });
}
