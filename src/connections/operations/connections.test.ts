import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openTestHost } from '../../host/host.fixture.js';
import { accountId } from '../accounts/accounts.fixture.js';
import { ConnectorSecrets } from '../connector-secrets.js';
import { fakeGoogle } from '../google.fixture.js';

const capabilities = ['gmail.read'];
const request = { connectorId: 'google-workspace', agentId: 'create-agent', capabilities };

async function openGoogleHost() {
  const google = fakeGoogle();
  return { google, ...(await openTestHost({ outside: google.outside })) };
}

test('an agent is led to one account: made once, signed in by the user, approved by the user', async () => {
  const { google, data, ask } = await openGoogleHost();
  const first = await data('connections.connect', request);
  const { id, revision } = first.connection;
  expect(first).toMatchObject({
    connection: { label: 'Google Workspace', connectRequest: { agentId: 'create-agent', capabilities } },
    phase: 'needs-login',
    loginOperation: 'connections.login',
    state: { nextAction: 'sign-in', capabilities },
  });
  expect(await data('connections.connect', request)).toMatchObject({ connection: { id, revision } });
  expect(google.events).toEqual(['load', `start ${id}`]); // the browser is opened once

  await google.signIn(id, capabilities);
  const signedIn = await data('connections.connect', request);
  expect(signedIn).toMatchObject({ phase: 'needs-approval', state: { nextAction: 'approve' } });
  const more = { ...request, capabilities: [...capabilities, 'drive.read'] };
  expect(await data('connections.connect', more)).toMatchObject({ state: { missingPermissions: ['drive.read'] } });

  const expectedRevision = (await data('connections.inspect', { id })).connection.revision;
  await data('connections.access.approve', { id, expectedRevision, capabilities, confirm: true });
  expect(await data('connections.connect', request)).toMatchObject({ phase: 'ready', state: { ready: true } });
  expect(await data('connections.access.status', { id, capabilities })).toMatchObject({
    active: true,
    grant: { capabilities },
    nextAction: 'none',
  });
  const summary = JSON.stringify(await data('connections.list'));
  expect(summary).not.toMatch(/grantedScopes|applicationGrant|sessionIdentity|evidence/);

  const other = accountId(2);
  await data('connections.create', { id: other, connectorId: 'google-workspace', label: 'Private' });
  expect(await data('connections.connect', request)).toMatchObject({ connection: { id } }); // the one that is ready
  await data('connections.access.revoke', {
    id,
    expectedRevision: (await data('connections.inspect', { id })).connection.revision,
  });
  await google.signIn(other);
  expect(await ask('connections.connect', request)).toMatchObject({
    error: { invalidParameters: ['id'], message: expect.stringContaining('Several accounts exist.') },
  });
  const { connection } = await data('connections.inspect', { id: other });
  await data('connections.configure', { id: other, expectedRevision: connection.revision, enabled: false });
  expect(await ask('connections.connect', { ...request, id: other })).toMatchObject({
    error: { message: expect.stringContaining('Enable this account and integration before connecting.') },
  });
});

test('an account outlives the adapter that it was made with, until the user gives it up', async () => {
  const { google, data, directory, close } = await openGoogleHost();
  const { id } = (await data('connections.connect', request)).connection;
  await google.signIn(id);
  await close();
  const later = await openTestHost({ folder: directory });
  expect(await later.ask('connections.login.status', { id })).toMatchObject({
    error: { code: 'CONNECTOR_UNAVAILABLE', message: expect.stringContaining('google-client.json') },
  });
  const target = { kind: 'connection', id };
  const { impact } = await later.data('connections.removal.preview', target);
  await later.data('connections.removal.commit', { ...target, impact, confirm: true });
  expect(await later.data('connections.list')).toMatchObject({ connections: [] });
});

test('a list is read page by page as long as it stays the same', async () => {
  const { data, ask } = await openTestHost();
  for (let number = 1; number <= 11; number++) {
    await data('connections.create', { id: accountId(number), connectorId: 'standard-mail', label: `${number}` });
  }
  const { connections, nextCursor } = await data('connections.list', { cursor: '' });
  expect([connections.length, nextCursor]).toEqual([10, expect.stringMatching(/^[0-9a-f]{24}:10$/)]);
  expect(await data('connections.list', { cursor: nextCursor })).toMatchObject({
    connections: [{ label: '11' }],
    nextCursor: null,
  });
  const conflict = { error: { code: 'CONNECTION_CONFLICT' } };
  for (const cursor of [nextCursor.replace(':10', ':11'), nextCursor.replace(':10', ':010'), 'x']) {
    expect(await ask('connections.list', { cursor })).toMatchObject(conflict);
  }
  await data('connections.configure', { id: accountId(1), expectedRevision: 1, label: 'New' });
  expect(await ask('connections.list', { cursor: nextCursor })).toMatchObject(conflict);
});

test('every refusal has the code of its kind', async () => {
  const { ask, data } = await openTestHost();
  const id = accountId(1);
  await data('connections.create', { id, connectorId: 'standard-mail', label: 'Work' });
  const approval = { id, expectedRevision: 1, capabilities: ['mail.read'], confirm: true };
  const refusals = [
    ['CONNECTION_NOT_FOUND', 'connections.inspect', { id: accountId(9) }],
    ['CONNECTION_CONFLICT', 'connections.remove', { id, expectedRevision: 7, confirm: true }],
    ['CONNECTOR_UNAVAILABLE', 'connections.create', { id: accountId(2), connectorId: 'google-workspace', label: 'A' }],
    ['CONNECTOR_UNAVAILABLE', 'connections.login.status', { id }],
    ['CONNECTOR_UNAVAILABLE', 'plugins.inspect', { id: 'nobody' }],
    ['INVALID_REQUEST', 'connections.access.approve', approval],
    ['VOPRA_CLI_UNAVAILABLE', 'vopra.auth.status', {}],
    ['VOPRA_CLI_UNAVAILABLE', 'vopra.cli.help', {}],
  ] as const;
  for (const [code, operation, input] of refusals) {
    expect(await ask(operation, input), operation).toMatchObject({ error: { code } });
  }
});

test('the password of a database stays when its user names another server', async () => {
  const { data, directory, desktop } = await openTestHost();
  const secrets = new ConnectorSecrets(join(directory, 'connector-secrets'), desktop.secrets);
  const id = accountId(1);
  const server = { engine: 'postgresql', host: 'db.test', database: 'shop', username: 'reader' };
  await data('connections.create', { id, connectorId: 'sql-postgresql', label: 'Shop', databaseConfiguration: server });
  await secrets.put(id, 'secret');
  const databaseConfiguration = { ...server, host: 'new.test' };
  await data('connections.configure', { id, expectedRevision: 1, databaseConfiguration });
  expect(await secrets.get(id)).toBe('secret');
});
