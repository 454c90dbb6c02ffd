import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { conflict } from '../../contracts/agents/refusals.js';
import type { ConnectionConsentSchema, ModelDestinationSchema } from '../../contracts/connections/consent.js';
import { permitsConnectionData, reviewedCapabilities } from '../../contracts/connections/consent.js';
import type { Accounts, InspectedConnection } from '../accounts/accounts.js';

export interface ReviewServices {
  readonly agents: {
    get(agentId: string): Promise<AgentRecordSchema>;
    /** Refuses when the agent is not as it was at this revision. */
    setConnectionConsent(
      agentId: string,
      expectedRevision: number,
      consent: ConnectionConsentSchema | null,
      expectedDirectory?: string,
    ): Promise<AgentRecordSchema>;
  };
  readonly connections: Pick<Accounts, 'inspect' | 'list' | 'applicationBindings'>;
  /** The folder that the user has chosen, if any. */
  readonly workspaceDirectory: () => string | null;
  /** Where the agent's model is; null when that cannot be said for certain, or is not behind HTTPS. */
  readonly destinationOf: (agent: AgentRecordSchema) => Promise<ModelDestinationSchema | null>;
  /** Ends what the agent does, and the conversation that it is in. */
  readonly resetSession: (agent: AgentRecordSchema) => Promise<void>;
}

export interface ReviewedAccount {
  readonly connectionId: string;
  readonly label: string;
  readonly capabilities: readonly string[];
  readonly generation: number;
  readonly revision: number;
}

/** All that an approval for one agent depends on, at one moment. */
export interface Review {
  readonly root: string;
  readonly agent: AgentRecordSchema;
  readonly accounts: readonly ReviewedAccount[];
  readonly destination: ModelDestinationSchema;
  /** Equal as long as nothing of it has changed. */
  readonly fingerprint: string;
}

export function workspaceOf({ workspaceDirectory }: ReviewServices): string {
  const root = workspaceDirectory();
  if (root === null) throw conflict('Choose a workspace before reviewing disclosure.');
  return root;
}

/** Refuses as soon as something speaks against sending the data of the agent's accounts to its model. */
export async function reviewAgent(services: ReviewServices, agentId: string): Promise<Review> {
  const root = workspaceOf(services);
  const agent = await services.agents.get(agentId);
  const accounts = accountsOf(agent, services);
  const destination = await services.destinationOf(agent);
  if (!destination) {
    throw conflict('The model destination could not be verified. Configure a fixed authenticated model and retry.');
  }
  if (workspaceOf(services) !== root) throw conflict('Workspace changed. Review disclosure again.');
  const now = await services.agents.get(agentId);
  const isSame =
    now.revision === agent.revision && JSON.stringify(accountsOf(now, services)) === JSON.stringify(accounts);
  if (!isSame) throw conflict('Account settings changed. Review disclosure again.');
  const { directory, revision } = agent;
  const fingerprint = JSON.stringify({ root, directory, revision, accounts, destination });
  return { root, agent, accounts, destination, fingerprint };
}

function accountsOf(
  { connections: bindings = [] }: AgentRecordSchema,
  { connections }: ReviewServices,
): ReviewedAccount[] {
  if (bindings.length === 0) throw conflict('Save at least one connected account before reviewing disclosure.');
  return bindings.map(({ connectionId, capabilities }) => {
    const account = inspected(connections, connectionId);
    const { label, authorizationGeneration: generation, revision } = account;
    requireReviewable(account, capabilities);
    return { connectionId, label, capabilities, generation, revision };
  });
}

function inspected(connections: ReviewServices['connections'], id: string): InspectedConnection {
  try {
    return connections.inspect(id);
  } catch {
    throw conflict('A selected connection is unavailable. Update account access and review again.');
  }
}

function requireReviewable(account: InspectedConnection, capabilities: readonly string[]): void {
  if (account.applicationAccessManaged) {
    throw conflict(
      'This connection uses application-wide access. Review its Connect card instead of per-Agent approval.',
    );
  }
  if (!account.enabled || !account.pluginEnabled || account.auth !== 'authorized') {
    throw conflict('Sign in and enable the selected connected accounts before reviewing disclosure.');
  }
  const isReviewable = (id: string) =>
    reviewedCapabilities.includes(id) &&
    account.capabilities.some(({ capabilityId, missingScopes }) => capabilityId === id && missingScopes.length === 0);
  if (!capabilities.every(isReviewable)) {
    throw conflict('The selected service is not authorized or reviewed for model disclosure.');
  }
}

/** Whether a consent covers everything that was reviewed, as it is now. */
export const permitsAll = (
  consent: ConnectionConsentSchema | null | undefined,
  { accounts }: Review,
  { destination, bindings }: Pick<ConnectionConsentSchema, 'destination' | 'bindings'>,
): boolean =>
  accounts.every(({ connectionId, capabilities, generation: authorizationGeneration }) =>
    capabilities.every((capabilityId) =>
      permitsConnectionData({
        ...(consent !== undefined && { consent }),
        destination,
        bindings,
        connectionId,
        capabilityId,
        authorizationGeneration,
      }),
    ),
  );
