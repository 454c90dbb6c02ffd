import { useFact } from './workspace.js';

/** Whether the model of an agent, or the default one, hears nothing of accounts: their data goes only behind HTTPS. */
export const useWithheldAccounts = (agentId?: string): boolean =>
  useFact(({ provider, agents }) => {
    const tier = agents.find(({ id }) => id === agentId)?.tier ?? provider?.defaultTier;
    return provider?.tiers.some((each) => each.tier === tier && each.withholdsAccounts) ?? false;
  });
