import type { ConnectorDraftSchema } from '../../../contracts/connections/drafts.js';
import { ask, type Bridge } from '../../shared/bridge.js';
import { ask as assistant } from '../../shared/chat-target.js';
import type { Data } from '../../shared/operations.js';
import { type Account, readAccounts } from '../../shared/read-accounts.js';
import { readDrafts } from '../shared/read-drafts.js';
import { mappedCapabilities, offeredCapabilities } from './journey-progress.js';
import { readSetupAgent, setupResourceSelected } from './setup-agent.js';

export type CreationView = Data<'connections.creation.inspect'>;
export type Creation = CreationView['creation'];
export type SetupView = Data<'connections.setup.inspect'>;

/** Everything that the setup of one connection depends on, read together. */
export interface JourneyFacts {
  view: CreationView;
  /** The connector of the user's own that was made for the connection. */
  draft: ConnectorDraftSchema | undefined;
  account: Account | undefined;
  pluginEnabled: boolean;
  /** The guide that is to prove this very request, and no other. */
  setup: SetupView | undefined;
  /** All that the chosen connector has. */
  accounts: readonly Account[];
  /** All agents may use the account for what the request needs. */
  approved: boolean;
  /** The assistant has the account among its own. */
  trialEnabled: boolean;
}

export async function readJourney(api: Bridge, id: string, signal?: AbortSignal): Promise<JourneyFacts> {
  const view = await ask(api, 'connections.creation.inspect', { id });
  const { connectorId, connectionId, setupId } = view.creation;
  const drafts = await readDrafts(api, signal);
  const accounts = await readAccounts(api, signal);
  const draft = drafts.find(({ definition }) => definition.id === connectorId);
  const facts = {
    view,
    draft,
    setup: setupId ? matching(await ask(api, 'connections.setup.inspect', { id: setupId }), view.creation) : undefined,
    accounts: accounts.filter((account) => account.connectorId === connectorId),
  };
  if (!connectionId) {
    return { ...facts, account: undefined, pluginEnabled: true, approved: false, trialEnabled: false };
  }

  const { connection: account, pluginEnabled } = await ask(api, 'connections.inspect', { id: connectionId });
  const mapped = mappedCapabilities(view.creation);
  // The host refuses to speak of what an operation that is gone was mapped to.
  const known = draft
    ? mapped.filter((capability) => offeredCapabilities(draft.definition).includes(capability))
    : mapped;
  const access = await ask(api, 'connections.access.status', {
    id: connectionId,
    ...(known.length > 0 && { capabilities: known }),
  });
  const agent = await readSetupAgent(api, signal);
  const trialEnabled = connectorId !== null && setupResourceSelected(agent, connectionId, connectorId, mapped);
  return { ...facts, account, pluginEnabled: pluginEnabled === true, approved: access.approved === true, trialEnabled };
}

function matching(guide: SetupView, { connectionId, needs, mappings }: Creation): SetupView | undefined {
  const { setup } = guide;
  const isMatch =
    setup.agentId === assistant.id &&
    setup.connectionId === connectionId &&
    setup.task === needs.intent &&
    mappings.every(({ capabilityId }) => setup.capabilities.includes(capabilityId));
  return isMatch ? guide : undefined;
}
