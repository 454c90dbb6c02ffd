import { Refusal } from '../contracts/operation.js';
import type { ConnectedAccounts } from './connected-accounts.js';

const refuse = async (): Promise<never> => {
  throw new Refusal('AGENT_PROTECTED', 'Connected data access is not configured.');
};

/** No accounts: nothing of them is read, and nothing that came from them is passed on. */
export const noAccounts: ConnectedAccounts = {
  disclosure: {
    captureApplication: async () => null,
    authorize: async () => false,
    authorizeModel: async () => false,
    retainSources: refuse,
  },
  guard: async (_context, sources, call, { freshAccess }) =>
    freshAccess && (await sources()).length > 0 ? refuse() : call(),
  connectors: { read: refuse, result: refuse },
  release: () => {},
  connectionOfChange: () => undefined,
};
