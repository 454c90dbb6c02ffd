import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import type { ConnectionBindingsSchema } from '../../contracts/connections/connection-bindings.js';
import { databaseConnectors } from '../../contracts/connections/database.js';
import { mailConnector } from '../../contracts/connections/mail.js';
import { openAccounts } from '../accounts/accounts.fixture.js';
import { googleConnector } from '../google.fixture.js';
import { ConnectionDisclosure } from './disclosure.js';
import type { ReviewServices } from './review.js';

export const destination = {
  provider: 'openai',
  model: 'm',
  api: 'openai-responses',
  baseUrl: 'https://models.test/v1',
};

/** Accounts, one agent, and what their user has approved. */
export async function openConsent() {
  const lab = await openAccounts({ connectors: [googleConnector, ...databaseConnectors, mailConnector] });
  const events: string[] = [];
  const agent = {
    ...{ id: 'writer', name: 'Writer', revision: 1, directory: '/agents/writer' },
    enabledConnectors: ['google-workspace', 'standard-mail'],
  } as AgentRecordSchema;
  const state = { agent, root: '/workspace' as string | null, destination };
  const review: ReviewServices = {
    agents: {
      get: async () => state.agent,
      async setConnectionConsent(_id, _revision, connectionConsent) {
        state.agent = { ...state.agent, connectionConsent, revision: state.agent.revision + 1 };
        return state.agent;
      },
    },
    connections: lab.accounts,
    workspaceDirectory: () => state.root,
    destinationOf: async () => state.destination,
    resetSession: async ({ id }) => void events.push(`${id} begins anew`),
  };
  const disclosure = new ConnectionDisclosure(review);
  /** What a run knows that begins now. */
  const begin = async (bindings: ConnectionBindingsSchema, change: Partial<AgentContext> = {}) =>
    ({
      id: 'writer',
      cwd: '/agents/writer',
      enabledConnectors: state.agent.enabledConnectors,
      connections: bindings,
      connectionConsent:
        (await disclosure.captureApplication(destination, 'writer')) ?? state.agent.connectionConsent ?? null,
      ...change,
    }) as AgentContext;
  return { ...lab, state, events, review, disclosure, begin };
}
