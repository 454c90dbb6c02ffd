import { agentConnectionWarnings, agentResourceIssues, resourceSelectionWarnings } from '../../agents/service.js';
import {
  effectiveConnectionSelection,
  filterConnectorBindings,
} from '../../contracts/connections/account-selection.js';
import type { ConnectionConsentSchema } from '../../contracts/connections/consent.js';
import type { ModelProfileSchema } from '../../contracts/models/provider.js';
import type { AgentDemand } from './demand.js';

/** What the user allows all agents, and beside it what they allow this one. */
export async function captureConsent(
  { services: { connections, accounts, catalog }, agent }: AgentDemand,
  { provider, model }: ModelProfileSchema,
): Promise<ConnectionConsentSchema | null> {
  if (agent.coding) return null;
  const own = agent.connectionConsent ?? null;
  if (connections.applicationBindings().length === 0) return own;
  const destination = await catalog.destination(provider, model);
  return (destination && (await accounts.disclosure.captureApplication(destination, agent.id))) ?? own;
}

/** Whether account data may go to the model of the run: only behind HTTPS. */
export async function mayHearOfAccounts(
  { services: { catalog } }: AgentDemand,
  { provider, model }: ModelProfileSchema,
  consent: ConnectionConsentSchema | null,
): Promise<boolean> {
  return consent?.scope === 'application' || (await catalog.destination(provider, model)) !== null;
}

/** A chosen account that the agent may not use gets no substitute. */
export function selectAccounts({ services, agent, request }: AgentDemand, consent: ConnectionConsentSchema | null) {
  const accounts = services.connections.list();
  const granted = consent?.scope === 'application' ? consent.bindings : (agent.connections ?? []);
  const usable = agent.coding ? [] : granted;
  const bindings = filterConnectorBindings(usable, accounts, agent.enabledConnectors, agent.resourceSelection);

  const { connectionIds: chosen = [] } = request;
  const available = chosen.filter((id) => bindings.some(({ connectionId }) => connectionId === id));
  const missing = chosen.filter((id) => !available.includes(id));
  const selectedIds = missing.length > 0 ? available : effectiveConnectionSelection(accounts, bindings, chosen);
  return { bindings, selectedIds, missing };
}

/** Whether the agent has accounts of which this run's model may hear nothing. */
function lacksSafeModel(
  { services: { connections }, agent }: AgentDemand,
  consent: ConnectionConsentSchema | null,
): boolean {
  if (agent.coding || consent?.scope === 'application') return false;
  const { enabledConnectors, resourceSelection } = agent;
  const approved = connections.applicationBindings();
  return filterConnectorBindings(approved, connections.list(), enabledConnectors, resourceSelection).length > 0;
}

/** What the agent has to do without. Its answer begins with it, and the model is told. */
export async function gatherWarnings(
  demand: AgentDemand,
  consent: ConnectionConsentSchema | null,
  { selectedIds, missing }: ReturnType<typeof selectAccounts>,
) {
  const { services, agent } = demand;
  const { connections, library, plugins } = services;
  const connectionWarnings = agentConnectionWarnings(agent, connections, selectedIds).map(({ message }) => message);
  const isNew = ({ message }: { message: string }) => !connectionWarnings.includes(message);
  const issues = agentResourceIssues(agent, connections, []).filter(isNew);
  const resourceWarnings = [
    ...issues.map(({ resource, message }) => `${resource}: ${message}`),
    ...(await resourceSelectionWarnings(agent, library, plugins)),
    ...(lacksSafeModel(demand, consent) ? [NO_SAFE_MODEL] : []),
    ...missing.map(
      (id) =>
        `Previously selected account ${id} is unavailable or not assigned. No replacement account was selected. Continue independent work and report the missing service access.`,
    ),
  ];
  return { resourceWarnings, connectionWarnings };
}

const NO_SAFE_MODEL =
  'This run has no connected accounts: their data goes only to a model behind HTTPS. Choose another model profile for tasks that need accounts.';
