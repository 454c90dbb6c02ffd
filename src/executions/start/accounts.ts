import { agentConnectionWarnings } from '../../agents/readiness/connection-warnings.js';
import { agentResourceIssues } from '../../agents/readiness/resource-issues.js';
import { resourceSelectionWarnings } from '../../agents/readiness/selection-warnings.js';
import {
  effectiveConnectionSelection,
  filterConnectorBindings,
} from '../../contracts/connections/account-selection.js';
import type { ConnectionConsentSchema } from '../../contracts/connections/consent.js';
import type { ModelProfileSchema } from '../../contracts/models/provider.js';
import type { AgentDemand } from './demand.js';

/** What the user allows all agents counts before what the agent itself was allowed. */
export async function captureConsent({ services, agent, profile }: AgentDemand & { profile: ModelProfileSchema }) {
  if (agent.coding) return { consent: null };
  const own = agent.connectionConsent ?? null;
  const { connections, accounts, catalog } = services;
  if (!accounts || connections.applicationBindings().length === 0) return { consent: own };
  const destination = await catalog.destination(profile.provider, profile.model);
  return { consent: (destination && (await accounts.disclosure.captureApplication(destination))) ?? own };
}

type Consented = AgentDemand & { readonly consent: ConnectionConsentSchema | null };

/** A chosen account that the agent may not use gets no substitute. */
export function selectAccounts({ services, agent, request, consent }: Consented) {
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

/** What the agent has to do without. Its answer begins with it, and the model is told. */
export async function gatherWarnings({
  services: { connections, library, plugins },
  agent,
  selectedIds,
  missing,
}: AgentDemand & ReturnType<typeof selectAccounts>) {
  const connectionWarnings = agentConnectionWarnings(agent, connections, selectedIds).map(({ message }) => message);
  const isNew = ({ message }: { message: string }) => !connectionWarnings.includes(message);
  const issues = agentResourceIssues(agent, connections, []).filter(isNew);
  const resourceWarnings = [
    ...issues.map(({ resource, message }) => `${resource}: ${message}`),
    ...(await resourceSelectionWarnings(agent, library, plugins)),
    ...missing.map(
      (id) =>
        `Previously selected account ${id} is unavailable or not assigned. No replacement account was selected. Continue independent work and report the missing service access.`,
    ),
  ];
  return { resourceWarnings, connectionWarnings };
}
