import { expect, test } from 'vitest';
import type { ConnectionCreateSchema } from '../../contracts/connections/account.js';
import type { CapabilityEvidenceSchema } from '../../contracts/connections/connector.js';
import { mailConnector } from '../../contracts/connections/mail.js';
import { type AccountsLab, accountId, openAccounts, signedIn, start } from './accounts.fixture.js';
import { ConnectorPlugins } from './plugins.js';

const id = accountId(1);
const mail = { id, connectorId: 'standard-mail', label: 'Work' };
const mailConfiguration = {
  email: 'me@example.com',
  imap: { host: 'mail.test', port: 993, security: 'tls', username: 'me', authentication: 'password' },
} as const;
const capabilities = ['mail.read', 'mail.send'];

const evidence = (change: Partial<CapabilityEvidenceSchema> = {}): CapabilityEvidenceSchema => ({
  capabilityId: 'mail.read',
  status: 'available',
  checkedAt: new Date(start).toISOString(),
  expiresAt: new Date(start + 300_000).toISOString(),
  code: 'verified',
  ...change,
});
const statusesOf = ({ accounts }: AccountsLab) =>
  accounts.inspect(id).capabilities.map(({ status, nextAction }) => [status, nextAction]);

test('the same request gives the same account; another one for its id is refused', async () => {
  const { accounts } = await openAccounts();
  const created = await accounts.create({ ...mail, configuration: {} });
  expect(await accounts.create(mail)).toBe(created);
  await expect(accounts.create({ ...mail, label: 'Home' })).rejects.toThrow('conflict');
});

test.each<[reason: string, Partial<ConnectionCreateSchema>]>([
  ['connector-unavailable', { connectorId: 'constructor' }],
  ['invalid-configuration', { configuration: { region: 'eu' } }],
  ['invalid-configuration', { connectorId: 'sql-postgresql', mailConfiguration }],
  ['invalid-configuration', { connectorId: 'sql-mssql', databaseConfiguration: { engine: 'sqlite', path: '/a' } }],
])('an account has the settings of its own connector only: %s', async (reason, change) => {
  const { accounts } = await openAccounts();
  await expect(accounts.create({ ...mail, ...change })).rejects.toThrow(reason);
});

test('a connector names its settings and what can be chosen', async () => {
  const region = { key: 'region', label: 'Region', required: true, choices: ['eu', 'us'] };
  const { accounts } = await openAccounts({ connectors: [{ ...mailConnector, configurationFields: [region] }] });
  await expect(accounts.create(mail)).rejects.toThrow('invalid-configuration');
  await expect(accounts.create({ ...mail, configuration: { region: 'asia' } })).rejects.toThrow(
    'invalid-configuration',
  );
  expect(await accounts.create({ ...mail, configuration: { region: 'eu' } })).toMatchObject({ revision: 1 });
});

test('the vopra account has its own id, and there are at most a hundred', async () => {
  const vopra = { ...mailConnector, id: 'vopra' };
  const { accounts } = await openAccounts({ connectors: [vopra, mailConnector] });
  await expect(accounts.create({ ...mail, id: accountId(2), connectorId: 'vopra' })).rejects.toThrow('invalid');
  for (let number = 1; number <= 100; number++) await accounts.create({ ...mail, id: accountId(number) });
  await expect(accounts.create({ ...mail, id: accountId(101) })).rejects.toThrow('limit');
  expect(await accounts.create(mail)).toMatchObject({ id });
});

test('new settings sign the account out and end every approval; a new name does not', async () => {
  const lab = await openAccounts();
  const { accounts } = lab;
  const { revision } = await accounts.create({ ...mail, mailConfiguration });
  const { revision: later } = await accounts.reconcileSession(id, revision, 'a'.repeat(64), capabilities);
  const approved = await accounts.approveApplication(id, later, capabilities);
  expect(accounts.applicationBindings()).toEqual([{ connectionId: id, capabilities }]);

  const renamed = await accounts.configure({
    id,
    expectedRevision: approved.revision,
    label: 'Home',
    mailConfiguration,
  });
  expect(renamed).toMatchObject({ revision: approved.revision + 1, auth: 'authorized', authorizationGeneration: 1 });
  expect(accounts.applicationBindings()).toHaveLength(1);

  const imap = { ...mailConfiguration.imap, host: 'other.test' };
  const expectedRevision = renamed.revision;
  const moved = await accounts.configure({ id, expectedRevision, mailConfiguration: { ...mailConfiguration, imap } });
  expect(moved).toMatchObject({
    ...{ auth: 'needs-login', authorizationGeneration: 2, applicationGrant: null, grantedScopes: [], evidence: [] },
    ...{ sessionIdentity: null, checkedConnectorVersion: null, applicationAccessManaged: true },
  });
  expect(accounts.applicationBindings()).toEqual([]);
});

test('of two changes made from the same revision the first one counts', async () => {
  const { accounts } = await openAccounts();
  await accounts.create(mail);
  const rename = (label: string) => accounts.configure({ id, expectedRevision: 1, label });
  const [first, second] = await Promise.allSettled([rename('A'), rename('B')]);
  expect([first.status, second.status]).toEqual(['fulfilled', 'rejected']);
  expect(accounts.get(id)).toMatchObject({ label: 'A', revision: 2 });
});

test('a known session keeps its approval; another one, or other permissions, end it', async () => {
  const lab = await openAccounts();
  const account = await signedIn(lab);
  const say = (identity: string | null, scopes: string[], revision = lab.accounts.get(id).revision) =>
    lab.accounts.reconcileSession(id, revision, identity, scopes);
  expect(await say('a'.repeat(64), capabilities)).toBe(account);
  await expect(say('a'.repeat(64), capabilities, 1)).rejects.toThrow('conflict'); // a check that began before the approval

  expect(await say('a'.repeat(64), capabilities.toReversed())).toMatchObject({ applicationGrant: null });
  expect(lab.accounts.applicationBindings()).toEqual([]);
  expect(await say(null, [])).toMatchObject({ auth: 'needs-login', authorizationGeneration: 3, grantedScopes: [] });
});

test('only what the sign-in permits can be approved', async () => {
  const lab = await openAccounts();
  const { accounts, store } = lab;
  const { revision } = await accounts.create(mail);
  await expect(accounts.approveApplication(id, revision, ['mail.read'])).rejects.toThrow('invalid-configuration');
  const { revision: now } = await accounts.authorization(id, revision, ['mail.read', 'mail.read'], 'me@example.com');
  expect(accounts.get(id)).toMatchObject({ grantedScopes: ['mail.read'], accountEmail: 'me@example.com' });
  for (const asked of [[], ['mail.read', 'mail.read'], ['mail.send'], ['toString']]) {
    await expect(accounts.approveApplication(id, now, asked)).rejects.toThrow('invalid-configuration');
  }
  const { revision: granted } = await accounts.approveApplication(id, now, ['mail.read']);
  expect(accounts.hindrance(id, { revision: granted, capability: 'mail.read' })).toBeUndefined();
  expect(accounts.hindrance(id, { capability: 'mail.send' })).toBe('forbidden');
  expect(accounts.hindrance(id, { revision: 1 })).toBe('connection-changed');

  const plugins = new ConnectorPlugins(store);
  const off = await plugins.pluginConfigure({ id: 'standard-mail', enabled: false, expectedRevision: 1 });
  expect(off).toEqual({ id: 'standard-mail', enabled: false, revision: 2 });
  expect(accounts.applicationBindings()).toEqual([]);
  expect(accounts.hindrance(id, {})).toBe('disabled');
  await plugins.pluginConfigure({ id: 'standard-mail', enabled: true, expectedRevision: 2 });
  expect(accounts.applicationBindings()).toEqual([{ connectionId: id, capabilities: ['mail.read'] }]);

  const revoked = await accounts.revokeApplication(id, accounts.get(id).revision);
  expect(revoked).toMatchObject({ applicationGrant: null, applicationAccessManaged: true, auth: 'authorized' });
});

test('checks show how each capability stands, until they are out of date', async () => {
  const lab = await openAccounts();
  const { accounts, wait } = lab;
  await accounts.create(mail);
  expect(statusesOf(lab)).toEqual(Array(2).fill(['needs-login', 'sign-in']));
  const { revision } = await accounts.reconcileSession(id, 1, 'a'.repeat(64), ['mail.read']);
  expect(statusesOf(lab)).toEqual([
    ['unknown', 'check'],
    ['missing-scope', 'review-permissions'],
  ]);

  const administrator = evidence({
    capabilityId: 'mail.send',
    status: 'admin-required',
    code: 'admin-consent-required',
  });
  await Promise.all([accounts.checked(id, revision, [evidence()]), accounts.checked(id, revision, [administrator])]);
  expect(accounts.get(id).revision).toBe(revision);
  expect(statusesOf(lab)).toEqual([
    ['available', 'none'],
    ['admin-required', 'contact-administrator'],
  ]);
  wait(300_000);
  expect(statusesOf(lab)).toEqual([
    ['stale', 'check'],
    ['missing-scope', 'review-permissions'],
  ]);
  await accounts.configure({ id, expectedRevision: revision, enabled: false });
  expect(statusesOf(lab)).toEqual(Array(2).fill(['disabled', 'enable']));
});

test.each<[what: string, found: CapabilityEvidenceSchema[]]>([
  ['from the future', [evidence({ checkedAt: new Date(start + 1_000).toISOString() })]],
  ['of a permission that is missing', [evidence({ capabilityId: 'mail.send' })]],
  ['of something unknown', [evidence({ capabilityId: 'mail.delete', status: 'error', code: 'check-failed' })]],
  ['given twice', [evidence(), evidence()]],
  ['that ends as it begins', [evidence({ expiresAt: new Date(start).toISOString() })]],
  ['with a code of another kind', [evidence({ code: 'admin-consent-required' })]],
])('evidence %s is refused', async (_what, found) => {
  const { accounts } = await openAccounts();
  await accounts.create(mail);
  const { revision } = await accounts.reconcileSession(id, 1, 'a'.repeat(64), ['mail.read']);
  await expect(accounts.checked(id, revision, found)).rejects.toThrow();
  expect(accounts.get(id).evidence).toEqual([]);
});

test('an account that was never used leaves no trace; one that was keeps its id for ever', async () => {
  const lab = await openAccounts();
  const { accounts } = lab;
  await accounts.create(mail);
  expect(await accounts.removeUnused(id, 1)).toEqual({ id, removed: true });

  const { revision } = await signedIn(lab);
  await expect(accounts.removeUnused(id, revision)).rejects.toThrow('invalid-configuration');
  await expect(accounts.removeDisconnected(id, revision)).rejects.toThrow('invalid-configuration');
  const signedOut = await accounts.authorization(id, revision, null);
  await expect(accounts.removeUnused(id, signedOut.revision)).rejects.toThrow('invalid-configuration');
  await accounts.removeDisconnected(id, signedOut.revision);
  expect(accounts.list()).toEqual([]);
  await expect(accounts.create(mail)).rejects.toThrow('conflict');
  await expect(accounts.removeDisconnected(id, signedOut.revision)).rejects.toThrow('conflict');
});

test('an agent is asked for once, and for what there is', async () => {
  const { accounts } = await openAccounts();
  const account = await accounts.create(mail);
  expect(await accounts.requestConnect(id, 1, null)).toBe(account);
  const request = { agentId: 'writer', capabilities: ['mail.read'] };
  const asked = await accounts.requestConnect(id, 1, request);
  expect(asked).toMatchObject({ connectRequest: request, revision: 2 });
  expect(await accounts.requestConnect(id, 2, request)).toBe(asked);
  const other = { ...request, capabilities: ['database.read'] };
  await expect(accounts.requestConnect(id, 2, other)).rejects.toThrow('invalid-configuration');
});

test('packages are listed as the connectors name them', async () => {
  const { store } = await openAccounts();
  const common = { enabled: true, revision: 1, source: 'bundled' };
  expect(new ConnectorPlugins(store).plugins()).toEqual([
    { id: 'sql-databases', ...common, connectors: ['sql-postgresql', 'sql-sqlite', 'sql-mssql'] },
    { id: 'standard-mail', ...common, connectors: ['standard-mail'] },
  ]);
});
