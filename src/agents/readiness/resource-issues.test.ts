import { expect, test } from 'vitest';
import { noConnections } from '../../connections/connections.fixture.js';
import type { Connections, InspectedAccount } from '../../connections/service.js';
import { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { emptyResourceSelection } from '../../contracts/agents/resource-selection.js';
import { emptyLibrary } from '../resources/global-resources.fixture.js';
import { agentConnectionWarnings } from './connection-warnings.js';
import { agentResourceIssues } from './resource-issues.js';
import { resourceSelectionWarnings } from './selection-warnings.js';

const [work, home, database] = ['1', '2', '3'].map((digit) => `00000000-0000-4000-8000-00000000000${digit}`) as [
  string,
  string,
  string,
];
const bound = (connectionId: string, ...capabilities: string[]) => ({ connectionId, capabilities });

/** Signed in, switched on, and open to the whole application with all that it can do. */
const account = (id: string, changes: Partial<InspectedAccount> = {}): InspectedAccount => ({
  id,
  connectorId: 'mail',
  label: `Account ${id.at(-1)}`,
  auth: 'authorized',
  enabled: true,
  revision: 1,
  pluginEnabled: true,
  applicationAccessManaged: true,
  authorizationGeneration: 2,
  capabilities: [{ capabilityId: 'mail.read', missingScopes: [] }],
  evidence: [],
  ...changes,
});

const connectionsWith = (accounts: InspectedAccount[], granted = accounts.map(({ id }) => id)): Connections => ({
  list: () => accounts,
  connectors: () => [
    { id: 'mail', label: 'Mail', capabilities: [{ id: 'mail.read' }] },
    { id: 'sql', label: 'SQL', capabilities: [{ id: 'sql.read' }] },
  ],
  applicationBindings: () => granted.map((id) => bound(id, 'mail.read')),
  guidedTasks: () => [],
  inspect: (connectionId) => {
    const found = accounts.find(({ id }) => id === connectionId);
    if (!found) throw new Error('not-found');
    return found;
  },
});

const agent = (fields: Partial<AgentRecordSchema>): AgentRecordSchema =>
  AgentRecordSchema.parse({
    name: 'Report',
    id: work,
    ownership: 'user',
    directory: '/agents/report',
    revision: 1,
    createdAt: '',
    updatedAt: '',
    ...fields,
  });
const mailAgent = agent({ enabledConnectors: ['mail'], connections: [bound(work, 'mail.read')] });
const selecting = (...connections: { connectionId: string; capabilities: string[] }[]) =>
  agent({ enabledConnectors: ['mail'], resourceSelection: { ...emptyResourceSelection(), connections } });

const signedOut = { auth: 'needs-login' } as const;
const unmanaged = { applicationAccessManaged: false };
test.each<[string, InspectedAccount[], string[] | undefined, string[] | undefined, string | undefined]>([
  ['no account at all', [], undefined, undefined, 'CONNECTION_LOGIN_REQUIRED'],
  ['one good account is enough', [account(home, signedOut), account(work)], undefined, undefined, undefined],
  [
    'a chosen one must be good itself',
    [account(home, signedOut), account(work)],
    undefined,
    [home, work],
    'CONNECTION_LOGIN_REQUIRED',
  ],
  ['an account of no use to the application', [account(work)], [], undefined, 'CONNECTION_ACCESS_REQUIRED'],
  [
    'an integration that is off',
    [account(work, { pluginEnabled: false })],
    undefined,
    undefined,
    'CONNECTION_ACCESS_REQUIRED',
  ],
  [
    'an account that nobody manages and nobody has agreed to',
    [account(work, unmanaged)],
    [],
    undefined,
    'CONNECTION_ACCESS_REQUIRED',
  ],
])('connector warning: %s', (_, accounts, granted, chosen, code) => {
  const warnings = agentConnectionWarnings(mailAgent, connectionsWith(accounts, granted), chosen);
  expect(warnings.map((warning) => [warning.code, warning.field])).toEqual(code ? [[code, 'enabledConnectors.0']] : []);
});

test("an agent's own consent counts for the sign-in that it was given for, and for granted permissions", () => {
  const connectionConsent = {
    id: work,
    policyVersion: 1 as const,
    approvedAt: '2026-01-01T00:00:00Z',
    destination: { provider: 'p', model: 'm', api: 'a', baseUrl: 'https://models.test' },
    bindings: [bound(work, 'mail.read')],
    authorizations: [{ connectionId: work, generation: 2 }],
  };
  const isWarned = (changes: Partial<InspectedAccount>) => {
    const connections = connectionsWith([account(work, { ...unmanaged, ...changes })], []);
    return agentConnectionWarnings({ ...mailAgent, connectionConsent }, connections).length > 0;
  };
  expect(isWarned({})).toBe(false);
  expect(isWarned({ authorizationGeneration: 3 })).toBe(true);
  expect(isWarned({ capabilities: [{ capabilityId: 'mail.read', missingScopes: ['read'] }] })).toBe(true);
});

const later = new Date(Date.now() + 60_000).toISOString();
const failed = (status: string, capabilityId = 'mail.read', expiresAt = later) => ({
  evidence: [{ capabilityId, status, expiresAt }],
});

test.each<[Partial<InspectedAccount> | undefined, string | undefined]>([
  [undefined, 'This resource was removed or is unavailable.'],
  [{ enabled: false, ...signedOut }, 'This connection or its integration is disabled.'],
  [{ ...signedOut, ...failed('unreachable') }, 'Sign in again'],
  [unmanaged, 'Review account permissions and app access'],
  [failed('unreachable'), 'The service could not be reached.'],
  [failed('missing-scope'), 'The last resource check failed.'],
  [failed('error', 'mail.read', '2020-01-01T00:00:00Z'), undefined],
  [failed('error', 'mail.send'), undefined],
  [failed('available'), undefined],
])('an account that the agent has selected is looked at once: %j', (changes, message) => {
  const accounts = changes ? [account(work, changes)] : [account(home)];
  const issues = agentResourceIssues(selecting(bound(work, 'mail.read')), connectionsWith(accounts), []);
  const expected = {
    id: `connection:${work}`,
    kind: 'connection',
    resource: changes ? 'Account 1' : work,
    message: expect.stringContaining(message ?? ''),
    affectsSelectedAccount: true,
    ...(changes && { connectionId: work }),
  };
  expect(issues.filter(({ id }) => id.startsWith('connection:'))).toEqual(message ? [expected] : []);
});

test('without a selection the accounts of its connectors are looked at as well, others only when they are assigned', () => {
  const connections = connectionsWith([
    account(work),
    account(home, signedOut),
    account(database, { connectorId: 'sql' }),
  ]);
  const issues = agentResourceIssues(
    agent({ enabledConnectors: ['mail'], connections: [bound(work, 'mail.read'), bound(database, 'sql.read')] }),
    connections,
    [],
  );
  expect(issues.map(({ id, message }) => [id, message.slice(0, 22)])).toEqual([
    [`connection:${database}`, 'This connection is not'],
    [`connection:${home}`, 'Sign in again to resto'],
  ]);
  expect(agentResourceIssues(selecting(), connectionsWith([account(home, signedOut)]), [])).toMatchObject([
    { id: 'enabledConnectors.0', resource: 'Mail' },
  ]);
});

test('a lost account is replaced by one that can do all that it could', () => {
  const connectionRequirements = [
    { sourceConnectionId: 'old', connectorId: 'mail', account: 'me@lab', capabilities: ['mail.read', 'mail.send'] },
  ];
  const issuesWith = (...capabilities: string[]) =>
    agentResourceIssues(
      { ...selecting(bound(work, ...capabilities)), connectionRequirements },
      connectionsWith([account(work, { accountEmail: 'me@home' })]),
      [],
    ).filter(({ id }) => id === 'requirement:old');
  expect(issuesWith('mail.read', 'mail.send')).toEqual([]);
  const candidate = `[{"id":"${work}","label":"Account 1","account":"me@home","auth":"authorized","enabled":true}]`;
  expect(issuesWith('mail.read')).toEqual([
    {
      id: 'requirement:old',
      kind: 'connection',
      resource: 'mail',
      message: expect.stringContaining(
        `Required service mail, source account "me@lab": mail.read, mail.send. No destination account is assigned. Check these account candidates: ${candidate}. Verify`,
      ),
    },
  ]);
});

test('what cannot be read comes first, and what cannot be loaded last', () => {
  const issues = agentResourceIssues(
    agent({ inputs: ['/a', '/b'], enabledConnectors: ['mail'] }),
    noConnections,
    [
      { field: 'inputs.1', message: 'Skipped.' },
      { field: 'inputs.9', message: 'Skipped.' },
    ],
    true,
  );
  expect(issues.map(({ id, resource }) => [id, resource])).toEqual([
    ['inputs.1', '/b'],
    ['inputs.9', 'inputs.9'],
    ['enabledConnectors.0', 'mail'],
    ['resources', 'Enabled resources'],
  ]);
});

test('nobody is asked to set up a service that this installation lacks, unless their own agent names it', () => {
  const issuesOf = (ownership: 'user' | 'system') =>
    agentResourceIssues(agent({ ownership, enabledConnectors: ['mail', 'elsewhere'] }), connectionsWith([]), []);
  expect(issuesOf('user').map(({ resource }) => resource)).toEqual(['Mail', 'elsewhere']);
  expect(issuesOf('system').map(({ resource }) => resource)).toEqual(['Mail']);
});

test('an agent that has a skill of the application without its tools is told how to get them', async () => {
  const warningsWith = (tools: string[]) =>
    resourceSelectionWarnings(
      { bundledSkills: ['query-site-history'], resourceSelection: { ...emptyResourceSelection(), tools } },
      emptyLibrary,
      { inventory: async () => [] },
    );
  expect(await warningsWith(['read'])).toEqual([expect.stringContaining('query-site-history are switched off')]);
  expect(await warningsWith(['read', 'site_history_overview'])).toEqual([]);
});
