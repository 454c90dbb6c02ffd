import { type Account, type Connections, hasConsent, type InspectedAccount } from '../../connections/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { ResourceIssueSchema } from '../../contracts/agents/agent-state.js';
import type { FieldErrorSchema } from '../../contracts/agents/agents.js';
import {
  type ConnectionBindingsSchema,
  includesConnectionSources,
} from '../../contracts/connections/connection-bindings.js';
import { agentConnectionWarnings } from './connection-warnings.js';

/** What the user is told of each issue, in words that the page can translate. */
export const issueTexts = {
  removed: 'This resource was removed or is unavailable. Review the selected resources. Historical data is preserved.',
  unselected: 'This connection is not selected for this Agent. Review enabled resources.',
  disabled: 'This connection or its integration is disabled. Enable it in connection settings.',
  signedOut: 'Sign in again to restore this account connection.',
  unapproved: 'Review account permissions and allow the required capabilities.',
  unreviewed: 'Review account permissions and app access before using this resource.',
  unreachable: 'The service could not be reached. Check connection settings and network access, then test again.',
  failed: 'The last resource check failed. Review connection permissions or connectivity, then test again.',
  unloaded: 'Agent instructions or resources cannot be loaded. Review selected skills, tools and plugins.',
} as const;

/** What the agent will miss when it runs, in the order in which the user best repairs it. None of it stops a run. */
export function agentResourceIssues(
  agent: AgentRecordSchema,
  connections: Connections,
  inputWarnings: readonly FieldErrorSchema[],
  resourcesUnavailable = false,
): ResourceIssueSchema[] {
  const accounts = connections.list();
  const bindings = agent.resourceSelection?.connections ?? agent.connections ?? [];
  const reachable = agent.resourceSelection
    ? []
    : accounts.filter(({ connectorId }) => agent.enabledConnectors.includes(connectorId));
  const examined = new Set([...bindings.map(({ connectionId }) => connectionId), ...reachable.map(({ id }) => id)]);

  return [
    ...inputWarnings.map(({ field, message }) => ({
      id: field,
      kind: 'inputs' as const,
      resource: agent.inputs[Number(field.split('.')[1])] ?? field,
      message,
    })),
    ...requirementIssues(agent, accounts, bindings),
    ...[...examined].flatMap((id) => accountIssue(agent, connections, bindings, id)),
    ...connectorIssues(agent, connections, examined),
    ...(resourcesUnavailable
      ? [
          {
            id: 'resources',
            kind: 'resources' as const,
            resource: 'Enabled resources',
            message: issueTexts.unloaded,
          },
        ]
      : []),
  ];
}

/** Accounts that an imported agent had, or that were removed, and for which no single account stands in yet. */
const requirementIssues = (
  { connectionRequirements = [] }: AgentRecordSchema,
  accounts: readonly Account[],
  bindings: ConnectionBindingsSchema,
): ResourceIssueSchema[] =>
  connectionRequirements.flatMap(({ sourceConnectionId, connectorId, label, account, capabilities }) => {
    const candidates = accounts.filter((candidate) => candidate.connectorId === connectorId);
    const isMet = bindings.some(
      (binding) =>
        candidates.some(({ id }) => id === binding.connectionId) &&
        capabilities.every((capability) => binding.capabilities.includes(capability)),
    );
    if (isMet) return [];
    const source = account === undefined ? '' : `, source account ${JSON.stringify(account)}`;
    return [
      {
        id: `requirement:${sourceConnectionId}`,
        kind: 'connection',
        resource: label ?? connectorId,
        message: `Required service ${connectorId}${source}: ${capabilities.join(', ')}. No destination account is assigned. Check these account candidates: ${JSON.stringify(candidates.map(asCandidate))}. Verify identity, Agent selection, authentication and required permissions; remind the user only of necessary setup. Do not assume a same-name account is the same identity or silently bind one. Continue independent work; retained local content remains available.`,
      },
    ];
  });

const asCandidate = ({ id, label, auth, enabled, ...account }: Account) => ({
  id,
  label,
  account: account.accountEmail ?? account.mailConfiguration?.email ?? account.databaseConfiguration?.username,
  auth,
  enabled,
});

function accountIssue(
  agent: AgentRecordSchema,
  connections: Connections,
  bindings: ConnectionBindingsSchema,
  id: string,
): ResourceIssueSchema[] {
  const bound = bindings.filter(({ connectionId }) => connectionId === id);
  const account = connections.list().find((candidate) => candidate.id === id);
  const message = account ? accountFault(agent, connections, bound, connections.inspect(id)) : issueTexts.removed;
  if (message === undefined) return [];
  return [
    {
      id: `connection:${id}`,
      kind: 'connection',
      resource: account?.label ?? id,
      message,
      ...(bound.length > 0 && { affectsSelectedAccount: true }),
      ...(account && { connectionId: id }),
    },
  ];
}

/** The first thing that is wrong with an account; what lies behind it shows once that is mended. */
function accountFault(
  agent: AgentRecordSchema,
  connections: Connections,
  bound: ConnectionBindingsSchema,
  account: InspectedAccount,
): string | undefined {
  if (!agent.resourceSelection && !agent.enabledConnectors.includes(account.connectorId)) {
    return issueTexts.unselected;
  }
  if (!account.enabled || !account.pluginEnabled) {
    return issueTexts.disabled;
  }
  if (account.auth !== 'authorized') return issueTexts.signedOut;
  if (account.applicationAccessManaged) {
    if (!includesConnectionSources(connections.applicationBindings(), bound)) {
      return issueTexts.unapproved;
    }
  } else if (!hasConsent(agent, account)) {
    return issueTexts.unreviewed;
  }

  const now = Date.now();
  const concerns = (capability: string) =>
    bound.length === 0 || bound.some(({ capabilities }) => capabilities.includes(capability));
  const failure = account.evidence.find(
    ({ status, expiresAt, capabilityId }) =>
      status !== 'available' && Date.parse(expiresAt) > now && concerns(capabilityId),
  );
  if (!failure) return undefined;
  return failure.status === 'unreachable' ? issueTexts.unreachable : issueTexts.failed;
}

/** Warnings of connectors, unless an account of theirs was `examined` by itself. */
const connectorIssues = (
  agent: AgentRecordSchema,
  connections: Connections,
  examined: ReadonlySet<string>,
): ResourceIssueSchema[] =>
  agentConnectionWarnings(agent, connections).flatMap(({ field, message }) => {
    const connector = agent.enabledConnectors[Number(field.split('.')[1])] ?? field;
    if (connections.list().some(({ id, connectorId }) => connectorId === connector && examined.has(id))) return [];
    const known = connections.connectors().find(({ id }) => id === connector);
    return [{ id: field, kind: 'connection', resource: known?.label ?? connector, message }];
  });
