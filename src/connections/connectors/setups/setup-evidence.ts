import type { AgentRecordSchema } from '../../../contracts/agents/agent.js';
import { AgentConfigurationSchema } from '../../../contracts/agents/agent-configuration.js';
import { hasConnectionCapability } from '../../../contracts/connections/connection-bindings.js';
import type { ConnectionSetupSchema, ConnectionSetupViewSchema } from '../../../contracts/connections/setups.js';
import { Refusal } from '../../../contracts/operation.js';
import { sha256 } from '../../../kernel/json.js';
import type { Accounts, InspectedConnection } from '../../accounts/accounts.js';
import type { DisclosureApprovals } from '../../consent/disclosure-approvals.js';

export type Blocker = NonNullable<ConnectionSetupViewSchema['blocker']>;

/** What a guide was made for is not there. */
export class SetupUnavailable extends Error {
  constructor(readonly blocker: Blocker) {
    super(blocker);
  }
}

export interface EvidenceServices {
  readonly connections: Accounts;
  readonly agents: { get(agentId: string): Promise<AgentRecordSchema> };
  readonly approvals: Pick<DisclosureApprovals, 'status'>;
}

/** How things stand for the task of a guide, from what is known here: no service is asked. */
export interface SetupEvidence {
  readonly account: InspectedConnection;
  /** Each of these includes the one before it, but for the approval, which can come at any time. */
  readonly signedIn: boolean;
  /** Everything has worked since the guide began, be it a while ago. */
  readonly proven: boolean;
  readonly checked: boolean;
  readonly accessApproved: boolean;
  readonly prepared: boolean;
  /** Changes with the account, the agent and the approval: a result of before then no longer counts. */
  readonly fingerprint: string;
  /** The fingerprint as it is written now, where the result was accepted by an earlier version. */
  readonly renewedFingerprint?: string;
}

/** Further back, nobody looks for how an account was when a result was accepted. */
const MAX_REVISIONS = 100;

/** The agents that come with the application have the same ids in every workspace. All keep their first day wherever they go. */
export const identityOf = ({ id, createdAt }: AgentRecordSchema): string => sha256(JSON.stringify([id, createdAt]));

/** Earlier guides have the agent's folder as its identity, which may have been another one. */
const isAgentOf = ({ agentIdentity }: ConnectionSetupSchema, agent: AgentRecordSchema): boolean =>
  agent.ownership === 'user' || [identityOf(agent), sha256(agent.directory)].includes(agentIdentity);

export async function setupEvidence(services: EvidenceServices, setup: ConnectionSetupSchema): Promise<SetupEvidence> {
  const { connections, agents, approvals } = services;
  const { connectionId, agentId, capabilities, resumedAt } = setup;
  const account = await unless('CONNECTION_NOT_FOUND', 'account-unavailable', async () =>
    connections.inspect(connectionId),
  );
  const agent = await unless('AGENT_NOT_FOUND', 'agent-unavailable', () => agents.get(agentId));
  if (!isAgentOf(setup, agent)) throw new SetupUnavailable('workspace-changed');
  const consent = await approvals.status(agentId);

  const offered = capabilities.map((id) => account.capabilities.find(({ capabilityId }) => capabilityId === id));
  const isHeldBy = (bindings: AgentRecordSchema['connections']) =>
    capabilities.every((capability) => hasConnectionCapability(bindings, connectionId, capability));
  const signedIn =
    account.enabled &&
    account.pluginEnabled &&
    account.auth === 'authorized' &&
    offered.every((capability) => capability?.missingScopes.length === 0);
  const proven =
    signedIn &&
    offered.every(
      (capability) =>
        capability?.evidence?.status === 'available' &&
        Date.parse(capability.evidence.checkedAt) >= Date.parse(resumedAt),
    );
  const isForAll = isHeldBy(connections.applicationBindings());
  const isForAgent = !account.applicationAccessManaged && isHeldBy(agent.connections) && consent.state === 'approved';
  const accessApproved = isForAll || isForAgent;
  const traits = traitsOf(agent, account.id);
  const fingerprintOf = (identity: string, ...revision: number[]) =>
    sha256(
      JSON.stringify([
        ...[identity, account.id, ...revision, account.authorizationGeneration],
        traits,
        ...[agent.connectionConsent?.id ?? null, account.applicationGrant?.id ?? null],
        isForAll ? 'application' : consent.destination,
      ]),
    );
  const current = fingerprintOf(identityOf(agent));
  /** Earlier versions also counted what changes nothing, such as another name of the account. */
  const isEarlierForm = (fingerprint: string) => {
    const revisions = Array.from({ length: Math.min(account.revision, MAX_REVISIONS) }, (_, i) => account.revision - i);
    return [identityOf(agent), agent.directory].some((identity) =>
      [[], ...revisions.map((revision) => [revision])].some(
        (revision) => fingerprint === fingerprintOf(identity, ...revision),
      ),
    );
  };
  const { resultFingerprint: kept } = setup;
  const isEarlier = kept !== null && kept !== current && isEarlierForm(kept);
  const fingerprint = isEarlier ? kept : current;
  // Checks grow old within minutes. A result that the user has accepted does not: it ends with the next change.
  const isAccepted = setup.resultFingerprint === fingerprint;
  const isFresh = proven && offered.every((capability) => capability?.status === 'available');
  const checked = isFresh || (signedIn && isAccepted);
  return {
    account,
    signedIn,
    proven,
    checked,
    accessApproved,
    prepared: checked && accessApproved,
    fingerprint,
    ...(isEarlier && { renewedFingerprint: current }),
  };
}

const resources = { resourceSelection: true, connections: true, enabledConnectors: true } as const;
const traits = AgentConfigurationSchema.omit(resources).keyof().options;

/**
 * What makes the agent the one that has done the task. Of all that it may use, this is only the account: with each new
 * connection it gets another one, and those that are complete have to stay so.
 */
const traitsOf = (agent: AgentRecordSchema, accountId: string): unknown => [
  traits.map((trait) => agent[trait]),
  agent.harnessCommit,
  [agent.connections, agent.resourceSelection?.connections].map((bindings) =>
    bindings?.find(({ connectionId }) => connectionId === accountId),
  ),
];

async function unless<Found>(code: Refusal['code'], blocker: Blocker, find: () => Promise<Found>): Promise<Found> {
  try {
    return await find();
  } catch (error) {
    throw error instanceof Refusal && error.code === code ? new SetupUnavailable(blocker) : error;
  }
}
