import { expect, test } from 'vitest';
import { captureConsent, selectAccounts } from './accounts.js';
import type { AgentDemand } from './demand.js';

const [mail, otherMail, database] = ['mail-1', 'mail-2', 'database-1'];
const bindings = [mail, otherMail, database].map((connectionId) => ({ connectionId, capabilities: ['read'] }));
const everywhere = { scope: 'application', bindings };
const profile = { provider: 'openai', model: 'm', thinkingLevel: 'off' } as const;

async function accountsOf(agent: object, connectionIds?: string[]) {
  const demand = {
    services: {
      connections: {
        applicationBindings: () => bindings,
        list: () => [mail, otherMail, database].map((id) => ({ id, connectorId: id.slice(0, -2) })),
      },
      catalog: { destination: async () => ({}) },
      accounts: { disclosure: { captureApplication: async () => everywhere } },
    },
    agent: { enabledConnectors: ['mail', 'database'], ...agent },
    request: { connectionIds },
  } as unknown as AgentDemand;
  const consent = await captureConsent(demand, profile);
  return { consent, ...selectAccounts(demand, consent) };
}

test('a run gets the accounts that are allowed everywhere, as far as its agent uses them', async () => {
  expect(await accountsOf({})).toEqual({ consent: everywhere, bindings, selectedIds: [database], missing: [] });
  const selection = { tools: [], plugins: [], skills: [], connections: bindings.slice(0, 1) };
  expect(await accountsOf({ resourceSelection: selection })).toMatchObject({ selectedIds: [mail] });
  expect(await accountsOf({ coding: {} })).toEqual({ consent: null, bindings: [], selectedIds: [], missing: [] });
});

test('nothing takes the place of a chosen account that is missing', async () => {
  expect(await accountsOf({}, [otherMail])).toMatchObject({ selectedIds: [otherMail, database], missing: [] });
  expect(await accountsOf({}, ['gone', otherMail])).toMatchObject({ selectedIds: [otherMail], missing: ['gone'] });
});
