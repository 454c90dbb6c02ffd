import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { openTestHost } from '../../../host/host.fixture.js';

const KEY = 'key-0123456789';
type Answer = (response: ServerResponse, request: IncomingMessage) => void;

const read = (id: string, path: string, more: object = {}) => ({
  ...{ id, description: id, access: 'read', parameters: [], method: 'GET', path },
  response: { format: 'json', fields: [] },
  ...more,
});
const id = { name: 'id', type: 'string', required: true, description: '' };

/** A web service below "/api" that knows one key, with an account that is signed in. */
async function openService() {
  const seen: { path: string; key: unknown; body: string }[] = [];
  const lab = { user: 42 as unknown, answer: ((response) => response.end('{}')) as Answer };
  const server = createServer(async (request, response) => {
    const { url: path = '', headers } = request;
    let body = '';
    for await (const chunk of request) body += chunk;
    seen.push({ path, key: headers['x-key'], body });
    if (headers['x-key'] !== KEY) response.writeHead(401).end();
    else if (path === '/api/me') response.end(JSON.stringify({ user: { id: lab.user } }));
    else lab.answer(response, request);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void server.close());

  const host = await openTestHost();
  const { data, ask } = host;
  const definition = {
    ...{ id: 'service', label: 'Service', transport: 'api' },
    baseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/api`,
    auth: { kind: 'api-key', key: 'X-Key', instructions: 'Make a key.', probe: 'me', identityPath: 'user.id' },
    operations: [
      read('me', '/me'),
      read('item', '/items/{{id}}', { parameters: [id], query: { q: '{{id}}' } }),
      read('first', '/{{id}}', { parameters: [id] }),
      {
        ...{ id: 'remove', description: 'Remove it', access: 'write', parameters: [id] },
        ...{ method: 'DELETE', path: '/items/{{id}}', response: { format: 'text', fields: [] } },
        verify: { operation: 'item', parameters: { id: '{{id}}' }, equals: { state: 'deleted' } },
      },
      {
        ...{ id: 'add', description: 'Add it', access: 'write', parameters: [id] },
        ...{ method: 'POST', path: '/items' },
        response: { format: 'json', fields: [{ path: 'id', type: 'number', required: true }] },
        verify: { operation: 'item', parameters: { id: '{{result.id}}' }, equals: { id: '{{result.id}}' } },
      },
    ],
  };
  const { revision, hash } = await data('connectors.save', { definition, expectedRevision: 0 });
  await data('connectors.activate', { id: 'service', expectedRevision: revision, hash, confirm: true });
  const request = { connectorId: 'service', agentId: 'dar-idovad', capabilities: ['connector.read'] };
  const { connection, phase } = await data('connections.connect', request);
  expect(phase).toBe('needs-login');
  const account: string = connection.id;
  const revisionNow = async () => (await data('connections.inspect', { id: account })).connection.revision;
  const save = async (secret: string) =>
    data('connections.credential.save', { id: account, expectedRevision: await revisionNow(), secret });
  await save('wrong');
  expect(await ask('connections.session', { id: account })).toMatchObject({
    error: { code: 'CONNECTION_READ_FAILED' },
  });
  await save(KEY);
  expect(await data('connections.session', { id: account })).toMatchObject({ auth: 'authorized' });
  seen.length = 0;
  const readOf = (operation: string, value: string) =>
    ask('connections.read', { id: account, action: 'connector.read', operation, parameters: { id: value } });
  return { ...host, definition, account, revisionNow, lab, seen, readOf };
}

test('values stay in the place that the definition has for them', async () => {
  const { lab, seen, readOf } = await openService();
  lab.answer = (response) => response.end('{ "title": "First" }');
  expect(await readOf('item', 'a/b?c=../#d&e')).toMatchObject({
    data: { content: '{"title":"First"}', completeness: 'complete' },
  });
  expect(seen.map(({ path }) => path)).toEqual([
    '/api/me',
    '/api/items/a%2Fb%3Fc%3D..%2F%23d%26e?q=a%2Fb%3Fc%3D..%2F%23d%26e',
    '/api/me',
  ]);
  for (const [operation, value] of [
    ['first', '..'],
    ['item', '..'],
    ['item', '.'],
  ] as const) {
    expect(await readOf(operation, value)).toMatchObject({ error: { message: expect.stringContaining('forbidden') } });
  }
  expect(seen.filter(({ path }) => path !== '/api/me')).toHaveLength(1);
});

test.each([
  [404, 'succeeded'],
  [200, 'unknown'],
  [500, 'unknown'],
])('a deletion after which the service answers with %i has %s', async (status, state) => {
  const { data, account, lab, revisionNow } = await openService();
  const capabilities = ['connector.write'];
  const approval = { id: account, expectedRevision: await revisionNow(), capabilities, confirm: true };
  await data('connections.access.approve', approval);
  lab.answer = (response, { method }) => response.writeHead(method === 'DELETE' ? 204 : status).end('{}');
  const change = { id: crypto.randomUUID(), connectionId: account, operation: 'remove', purpose: 'Tidy up' };
  const { revision } = await data('connections.changes.prepare', { ...change, parameters: { id: '7' } });
  const deletion = { id: change.id, expectedRevision: revision, confirm: true };
  expect(await data('connections.changes.execute', deletion)).toMatchObject({ state });
});

test.each([
  ['{"id":7}', 'succeeded'],
  ['{"id":"7"}', 'unknown'],
])('what a service has numbered is found again by its number: %s %s', async (kept, state) => {
  const { data, account, lab, seen, revisionNow } = await openService();
  const approval = {
    id: account,
    expectedRevision: await revisionNow(),
    capabilities: ['connector.write'],
    confirm: true,
  };
  await data('connections.access.approve', approval);
  lab.answer = (response, { method }) => response.end(method === 'POST' ? '{"id":7}' : kept);
  const change = { id: crypto.randomUUID(), connectionId: account, operation: 'add', purpose: 'Plan' };
  const { revision } = await data('connections.changes.prepare', { ...change, parameters: { id: 'a' } });
  const addition = { id: change.id, expectedRevision: revision, confirm: true };
  expect(await data('connections.changes.execute', addition)).toMatchObject({ state });
  expect(seen.map(({ path }) => path)).toContain('/api/items/7?q=7');
});

test('a service that misbehaves changes nothing', async () => {
  const { data, account, lab, revisionNow, readOf } = await openService();
  const revision = await revisionNow();
  const answers: [told: string, answer: Answer][] = [
    ['unreachable', (response) => response.writeHead(302, { location: 'http://127.0.0.1:1/' }).end()],
    ['unreachable', (response) => response.writeHead(500).end()],
    ['unreachable', (response) => response.destroy()],
    ['needs-login', (response) => response.writeHead(403).end()],
    ['too-large', (response) => response.end(`"${'a'.repeat(2 ** 20)}"`)],
    ['forbidden', (response, { headers }) => response.end(JSON.stringify(headers))],
    ['forbidden', (response) => response.end(JSON.stringify(Buffer.from(KEY).toString('base64')))],
    ['forbidden', (response) => response.end(`"${KEY.replace('k', '\\u006b')}"`)],
    ['reviewed data contract', (response) => response.end('<html>')],
  ];
  for (const [told, answer] of answers) {
    lab.answer = answer;
    const refused = await readOf('item', '1');
    const error = { code: 'CONNECTION_READ_FAILED', message: expect.stringContaining(told) };
    expect(refused, String(answer)).toMatchObject({ error });
    expect(JSON.stringify(refused)).not.toContain(KEY);
  }
  lab.answer = (response) => response.end('['.repeat(400_000) + ']'.repeat(400_000));
  const endless = JSON.stringify(await readOf('item', '1'));
  expect(endless).toMatch(/reviewed data contract|"content":"\[+"/); // some versions of Node can write such lists
  const { connection } = await data('connections.inspect', { id: account });
  expect(connection).toMatchObject({ revision, auth: 'authorized' });
});

test('a key stays at the address that it was saved for', async () => {
  const { data, ask, account, definition, lab, seen, readOf } = await openService();
  const other: unknown[] = [];
  const elsewhere = createServer(({ headers }, response) => {
    other.push(headers);
    response.end(JSON.stringify({ user: { id: 42 } }));
  });
  await once(elsewhere.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void elsewhere.close());
  const activate = async (baseUrl: string) => {
    const { revision: expectedRevision } = await data('connectors.draft', { id: 'service' });
    const saved = await data('connectors.save', { definition: { ...definition, baseUrl }, expectedRevision });
    const { revision, hash } = saved;
    await data('connectors.activate', { id: 'service', expectedRevision: revision, hash, confirm: true });
  };
  await activate(`http://127.0.0.1:${(elsewhere.address() as AddressInfo).port}/api`);
  expect(await ask('connections.session', { id: account })).toMatchObject({
    error: { message: expect.stringContaining('needs-login') },
  });
  expect(other).toEqual([]);
  await activate(definition.baseUrl);
  expect(await data('connections.session', { id: account })).toMatchObject({ auth: 'authorized' });
  expect(seen).toHaveLength(1);

  lab.answer = (response) => response.end('{ "id": 12345678901234567891, "title": "12345678901234567891" }');
  expect(await readOf('item', '1')).toMatchObject({
    data: { content: '{"id":12345678901234567891,"title":"12345678901234567891"}' },
  });
});

test.each(['application/json; charset=iso-8859-1', 'application/json'])(
  'an answer in the characters of Western Europe can be read (%s)',
  async (type) => {
    const { lab, readOf } = await openService();
    lab.answer = (response) => {
      response.writeHead(200, { 'content-type': type });
      response.end(Buffer.from('{"city":"Köln"}', 'latin1'));
    };
    expect(await readOf('item', '1')).toMatchObject({ data: { content: '{"city":"Köln"}' } });
  },
);

test('somebody else at the service gets nothing that was approved for the known user', async () => {
  const { data, ask, account, lab, revisionNow, readOf } = await openService();
  const capabilities = ['connector.read'];
  await data('connections.access.approve', {
    ...{ id: account, expectedRevision: await revisionNow(), capabilities, confirm: true },
  });
  lab.answer = (response) => {
    lab.user = '42'; // another user, though it reads alike
    response.end('{}');
  };
  expect(await readOf('item', '1')).toMatchObject({
    error: { message: expect.stringContaining('connection-changed') },
  });
  expect(await data('connections.access.status', { id: account })).toMatchObject({
    ...{ authenticated: true, approved: false, nextAction: 'approve' },
  });
  lab.user = {};
  expect(await ask('connections.check', { id: account })).toMatchObject({
    error: { invalidParameters: ['authentication.identity'] },
  });
});
