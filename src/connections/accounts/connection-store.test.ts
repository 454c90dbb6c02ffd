import { readdir, readFile, stat, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { expect, test } from 'vitest';
import { databaseConnectors } from '../../contracts/connections/database.js';
import type { ConnectorDraftSchema } from '../../contracts/connections/drafts.js';
import { accountId, openAccounts, start } from './accounts.fixture.js';
import { ConnectionStore } from './connection-store.js';
import { definitionHash } from './connector-registry.js';

const updatedAt = '2026-12-31T00:00:00.000Z';
const empty = { version: 1, connections: [] };
const account = {
  ...{ id: accountId(1), connectorId: 'standard-mail', label: 'Work', revision: 1, enabled: true, auth: 'needs-login' },
  ...{ grantedScopes: [], evidence: [], checkedConnectorVersion: null, updatedAt },
};
const definition = {
  id: 'issues',
  label: 'Issues',
  transport: 'gh-rest',
  operations: [
    { id: 'list', description: 'List issues', resource: 'issues' },
    { id: 'add', description: 'Add an issue', resource: 'create-issue' },
    { id: 'comment', description: 'Comment', resource: 'comment' },
  ],
} satisfies ConnectorDraftSchema['definition'];
const draft = { definition, revision: 2, hash: definitionHash(definition), active: true, updatedAt };

test('nothing is written before the first change, and then everything in one fixed line', async () => {
  const { path, store, accounts } = await openAccounts();
  expect(await readdir(dirname(path))).toEqual([]);
  expect(store.connectors().map(({ id }) => id)).toEqual([
    'sql-postgresql',
    'sql-sqlite',
    'sql-mssql',
    'standard-mail',
  ]);

  const created = await accounts.create({ id: accountId(1), connectorId: 'standard-mail', label: ' Work ' });
  const [line, rest] = (await readFile(path, 'utf8')).split('\n');
  expect(rest).toBe('');
  expect(line).toBe(
    `{"fixed":[],"cases":[],"removedConnectionIds":[],"documentation":{"sources":[],"entries":[]},"changes":[],"creations":[],"drafts":[],"setups":[],"version":1,"connections":[${JSON.stringify(created)}],"plugins":[]}`,
  );
  expect((await stat(path)).mode & 0o777).toBe(0o600);
  expect(() => Object.assign(created, { enabled: false })).toThrow();
});

test('what was under way when the application ended is put right once', async () => {
  const change = {
    ...{ id: accountId(7), connectionId: accountId(1), operation: 'add', purpose: 'Add', parameters: {} },
    ...{ capabilityId: 'connector.write', connectionRevision: 1, definitionHash: draft.hash, state: 'running' },
    ...{ revision: 2, createdAt: updatedAt, updatedAt, receipt: null },
  };
  const setup = {
    ...{ id: accountId(8), connectionId: accountId(1), agentId: 'a', task: 'T', capabilities: ['mail.read'] },
    ...{ agentIdentity: draft.hash, revision: 1, state: 'active', focus: null, skippedResult: false },
    ...{ resultExecutionId: null, resultFingerprint: null, startedAt: updatedAt, resumedAt: updatedAt, updatedAt },
  };
  const { path, store } = await openAccounts({ stored: { ...empty, changes: [change], setups: [setup] } });
  const now = new Date(start).toISOString();
  expect(store.state.changes).toEqual([{ ...change, state: 'unknown', revision: 3, updatedAt: now }]);
  expect(store.state.setups).toEqual([{ ...setup, state: 'paused', revision: 2, updatedAt: now }]);

  const { mtimeNs } = await stat(path, { bigint: true });
  await new ConnectionStore(path, []).load();
  expect((await stat(path, { bigint: true })).mtimeNs).toBe(mtimeNs);
});

test.each<[what: string, stored: unknown]>([
  ['no JSON', '{"version":1,'],
  ['no accounts', { version: 1 }],
  ['another version', { ...empty, version: 2 }],
  ['an unknown field', { ...empty, connections: [{ ...account, password: 'secret' }] }],
  ['an id twice', { ...empty, connections: [account, account] }],
  ['a changed definition', { ...empty, drafts: [{ ...draft, definition: { ...definition, label: 'Other' } }] }],
  ['a definition twice', { ...empty, drafts: [draft, draft] }],
])('a file with %s is refused and keeps its bytes', async (_what, stored) => {
  const { path } = await openAccounts();
  const text = typeof stored === 'string' ? stored : JSON.stringify(stored);
  await writeFile(path, text);
  const store = new ConnectionStore(path, databaseConnectors);
  await expect(store.load()).rejects.toThrow();
  expect(() => store.state).toThrow('Load connections before use');
  await expect(store.change(() => ({ connections: [] }))).rejects.toThrow('Load connections before use');
  expect(await readFile(path, 'utf8')).toBe(text);
});

test('active connectors of the user stand beside those of the application', async () => {
  const inactive = { ...definition, id: 'other' };
  const drafts = [{ ...draft, definition: inactive, hash: definitionHash(inactive), active: false }, draft];
  const { store } = await openAccounts({ stored: { ...empty, drafts } });
  expect(store.connectors().at(-1)).toEqual({
    id: 'issues',
    pluginId: 'issues',
    version: draft.hash,
    label: 'Issues',
    capabilities: [
      { id: 'connector.read', label: 'Read task-selected targets', requiredScopes: ['gh.session'], access: 'read' },
      { id: 'connector.write', label: 'Change task-selected targets', requiredScopes: ['gh.session'], access: 'write' },
    ],
  });
  expect(store.connectors().map(({ id }) => id)).not.toContain('other');
  expect(store.connectorDescription('other')).toMatchObject({ id: 'other', pluginId: 'other' });
  expect(() => store.connectorDescription('nobody')).toThrow('connector-unavailable');
});

test('a refused change leaves nothing behind, and the next one goes on', async () => {
  const { path, store, accounts } = await openAccounts();
  await accounts.create({ id: accountId(1), connectorId: 'standard-mail', label: 'Work' });
  const before = await readFile(path, 'utf8');
  const removedConnectionIds = Array.from({ length: 10_001 }, (_, index) => accountId(index));
  const refused = [
    store.change(() => ({ removedConnectionIds })),
    store.change(() => ({ drafts: [{ ...draft, hash: 'a'.repeat(64) }] })), // could never be loaded again
    store.change(() => {
      throw new Error('Refused.');
    }),
  ];
  const next = store.change(({ removedConnectionIds }) => ({
    removedConnectionIds: [...removedConnectionIds, accountId(9)],
  }));
  expect((await Promise.allSettled(refused)).map(({ status }) => status)).toEqual(Array(3).fill('rejected'));
  expect((await next).removedConnectionIds).toEqual([accountId(9)]);
  expect((await readFile(path, 'utf8')).replace(`"${accountId(9)}"`, '')).toBe(before);
});

test('a connector must say one thing once', async () => {
  const [connector] = databaseConnectors;
  await expect(openAccounts({ connectors: connector ? [connector, connector] : [] })).rejects.toThrow('Duplicate');
});
