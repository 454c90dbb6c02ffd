import { type Connections, hasConsent } from '../../connections/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { ConnectionWarningSchema } from '../../contracts/agents/agent-state.js';

/**
 * What the user has to do before the agent's connectors can work, at most one thing for each. They stop no run.
 * `chosenIds` are the accounts that a task names; without any, one usable account is enough.
 */
export const agentConnectionWarnings = (
  agent: AgentRecordSchema,
  connections: Connections,
  chosenIds: readonly string[] = [],
): ConnectionWarningSchema[] =>
  agent.enabledConnectors.flatMap((connectorId, index) => {
    const warning = warningFor(agent, connections, connectorId, chosenIds);
    return warning ? [{ code: warning.code, field: `enabledConnectors.${index}`, message: warning.message }] : [];
  });

function warningFor(
  agent: AgentRecordSchema,
  connections: Connections,
  connectorId: string,
  chosenIds: readonly string[],
): Omit<ConnectionWarningSchema, 'field'> | undefined {
  const label = connections.connectors().find(({ id }) => id === connectorId)?.label;
  // What comes with the application names services that this installation may lack: nobody can set them up.
  if (label === undefined && agent.ownership === 'system') return undefined;
  if (label === undefined) {
    return {
      code: 'CONNECTOR_UNAVAILABLE',
      message: `If this task needs ${connectorId}, its connector is unavailable. You can still run this Agent.`,
    };
  }
  const candidates = connections.list().filter((account) => account.connectorId === connectorId);
  const chosen = candidates.filter(({ id }) => chosenIds.includes(id));
  const suffices = (isFit: (account: { id: string; auth: string }) => boolean) =>
    chosen.length > 0 ? chosen.every(isFit) : candidates.some(isFit);

  if (!suffices(({ auth }) => auth === 'authorized')) {
    return {
      code: 'CONNECTION_LOGIN_REQUIRED',
      message: `If this task needs ${label}, sign in through Connect. You can still run this Agent.`,
    };
  }
  if (!suffices(({ id }) => isUsable(agent, connections, id))) {
    return {
      code: 'CONNECTION_ACCESS_REQUIRED',
      message: `If this task needs ${label}, finish account permissions and app access through Connect. You can still run this Agent.`,
    };
  }
  return undefined;
}

function isUsable(agent: AgentRecordSchema, connections: Connections, accountId: string): boolean {
  const account = connections.inspect(accountId);
  if (!account.enabled || !account.pluginEnabled || account.auth !== 'authorized') return false;
  if (connections.applicationBindings().some(({ connectionId }) => connectionId === accountId)) return true;

  const isPermitted = (id: string) =>
    account.capabilities.some(({ capabilityId, missingScopes }) => capabilityId === id && missingScopes.length === 0);
  const binding = agent.connections?.find(({ connectionId }) => connectionId === accountId);
  return !account.applicationAccessManaged && hasConsent(agent, account) && !!binding?.capabilities.every(isPermitted);
}
