import { expect, test, vi } from 'vitest';
import { openTestHost, providerKey } from '../../../host/host.fixture.js';
import { installGh } from './gh.fixture.js';

const repository = 'Ada/Notes';
const operation = (id: string, resource = id) => ({ id, description: id, resource });
const definition = {
  ...{ id: 'notes', label: 'Notes', transport: 'gh-rest', repository },
  operations: [
    operation('repository'),
    operation('pulls'),
    operation('issue'),
    operation('add', 'create-issue'),
    operation('edit', 'update-issue'),
    operation('comment'),
    operation('offer', 'create-pull'),
  ],
};
const capabilities = ['connector.read', 'connector.write'];
const repositoryAnswer = { id: 1, full_name: 'ada/notes', private: false, description: null, node_id: 'x' };

/** The user's GitHub account, approved for all agents. */
async function openAccount() {
  const gh = await installGh({ 'GET repos/Ada/Notes': repositoryAnswer });
  const host = await openTestHost();
  const { data, ask } = host;
  const { revision, hash } = await data('connectors.save', { definition, expectedRevision: 0 });
  expect(await data('connectors.validate', { id: 'notes' })).toEqual({ valid: true, transportAvailable: true });
  await data('connectors.activate', { id: 'notes', expectedRevision: revision, hash, confirm: true });
  const request = { connectorId: 'notes', agentId: 'dar-idovad', capabilities };
  const { connection } = await data('connections.connect', request);
  const id: string = connection.id;
  await data('connections.access.approve', { id, expectedRevision: connection.revision, capabilities, confirm: true });
  const read = (operation: string, more: object = {}) =>
    ask('connections.read', { id, action: 'connector.read', operation, ...more });
  const prepare = (operation: string, parameters: object) => ({
    ...{ id: crypto.randomUUID(), connectionId: id, operation, purpose: 'As asked', parameters },
  });
  return { ...host, gh, id, read, prepare };
}

const refusal = (told: string) => ({
  error: { code: 'CONNECTION_READ_FAILED', message: expect.stringContaining(told) },
});

test('reads what the connector was made for, with what agents need of it', async () => {
  const { gh, read } = await openAccount();
  const pull = { id: 9, number: 3, title: 'New', user: { login: 'bob' }, body: 'long', merged_at: null };
  const path = 'repos/Ada/Notes/pulls?per_page=25&page=1&state=open';
  await gh.answer({
    [`GET ${path}`]: Array(25).fill(pull),
    'GET repos/ada/notes/issues/3': { ...pull, labels: [{ name: 'bug' }], pull_request: {} },
  });
  const { data } = (await read('pulls')) as { data: { content: string } };
  expect(data).toMatchObject({ nextPageToken: '2', source: `https://api.github.com/${path}` });
  expect(JSON.parse(data.content)[24]).toEqual({
    ...{ id: 9, number: 3, title: 'New', author: 'bob', isPullRequest: true },
  });
  expect(await read('issue', { repository: 'ada/notes', number: 3 })).toMatchObject({
    data: { content: expect.stringContaining('"isPullRequest":true,"body":"long","labels":["bug"]') },
  });
  expect(await read('pulls', { repository: 'ada/other' })).toMatchObject(refusal('forbidden'));
  expect(await read('pulls', { number: 3 })).toMatchObject(refusal('invalid-response'));
  expect(await read('add')).toMatchObject(refusal('not-found'));
  const [{ env } = {}] = await gh.calls();
  expect(env).toMatchObject({ GH_HOST: 'github.com', GH_PROMPT_DISABLED: '1', GH_TOKEN: 'token' });
  expect(env).not.toHaveProperty('GH_DEBUG');
  expect(Object.values(env ?? {})).not.toContain(providerKey);
});

test('a command that misbehaves changes nothing', async () => {
  const { gh, read, data, id } = await openAccount();
  const answers = [
    ['invalid-response', '<html>'],
    ['invalid-response', Array(26).fill({})],
    ['invalid-response', [[]]],
    ['too-large', { floods: true }],
    ['unreachable', { asks: true }],
    ['unreachable', { status: 502, message: 'Bad Gateway' }],
    ['unreachable', { isOffline: true }],
    ['asked too often', { status: 403, message: 'API rate limit exceeded for user ID 42.' }],
    ['not-found', { status: 404, message: 'Not Found' }],
  ] as const;
  for (const [told, answer] of answers) {
    await gh.answer({ 'GET repos/Ada/Notes/pulls?per_page=25&page=1&state=open': answer });
    expect(await read('pulls'), JSON.stringify(answer)).toMatchObject(refusal(told));
  }
  expect(await data('connections.access.status', { id })).toMatchObject({ ready: true });
});

test('a command that hangs is stopped when the user takes the access back', async () => {
  const { gh, read, data, id } = await openAccount();
  await gh.answer({ 'GET repos/Ada/Notes': { hangs: true } });
  const reading = read('repository');
  await vi.waitFor(async () => expect((await gh.calls()).at(-1)?.args).toContain('repos/Ada/Notes'), 5_000);
  const { connection } = await data('connections.inspect', { id });
  await data('connections.access.revoke', { id, expectedRevision: connection.revision });
  expect(await reading).toMatchObject(refusal('connection-changed'));
});

test('the application does not wait for a command that hangs', async () => {
  const { gh, read, close } = await openAccount();
  await gh.answer({ 'GET repos/Ada/Notes': { hangs: true } });
  const reading = read('repository');
  await vi.waitFor(async () => expect((await gh.calls()).at(-1)?.args).toContain('repos/Ada/Notes'), 5_000);
  await close();
  expect(await reading).toMatchObject(refusal('cancelled'));
});

test('a check says what can be read, and leaves writes to the user', async () => {
  const { gh, data, ask, id } = await openAccount();
  const statuses = async () => {
    const { capabilities } = await data('connections.check', { id });
    return capabilities.map(({ status, evidence }: { status: string; evidence: { code: string } }) => [
      status,
      evidence.code,
    ]);
  };
  const untried = ['error', 'requires-target-write-trial'];
  expect(await statuses()).toEqual([['available', 'verified'], untried]);
  await gh.answer({ 'GET repos/Ada/Notes': { ...repositoryAnswer, full_name: 'ada/moved' } });
  expect(await statuses()).toEqual([['error', 'check-failed'], untried]);

  await gh.answer({ 'GET user': { status: 401, message: 'Requires authentication' } });
  expect(await ask('connections.check', { id })).toMatchObject(refusal('Sign in with gh auth login outside chat'));
  expect(await data('connections.inspect', { id })).toMatchObject({ connection: { auth: 'needs-login' } });
  vi.stubEnv('PATH', import.meta.dirname);
  expect(await ask('connectors.validate', { id: 'notes' })).toMatchObject(refusal('Install GitHub CLI (gh)'));
});

test('a change is made exactly as it was read, once, and looked at afterwards', async () => {
  const { gh, data, ask, prepare } = await openAccount();
  const parameters = { repository, title: ' -F title=@/etc/passwd ', body: '"; rm -rf /\n' };
  const request = prepare('add', parameters);
  expect(await data('connections.changes.prepare', request)).toMatchObject({ state: 'prepared', revision: 1 });
  expect(await data('connections.changes.prepare', request)).toMatchObject({ state: 'prepared', revision: 1 });
  const other = { ...request, purpose: 'Another' };
  expect(await ask('connections.changes.prepare', other)).toMatchObject({ error: { code: 'CONNECTION_CONFLICT' } });
  const made = { number: 7, html_url: 'https://github.com/ada/notes/issues/7' }; // as its owner writes it
  await gh.answer({
    'POST repos/Ada/Notes/issues': made,
    'GET repos/Ada/Notes/issues/7': { title: '-F title=@/etc/passwd', body: parameters.body },
  });
  const execution = { id: request.id, expectedRevision: 1, confirm: true };
  const outcomes = await Promise.all([1, 2, 3].map(() => ask('connections.changes.execute', execution)));
  expect(outcomes.filter(({ ok }) => ok)).toMatchObject([
    { data: { state: 'succeeded', revision: 3, receipt: { url: made.html_url, number: 7 } } },
  ]);
  expect(await data('connections.changes.execute', execution)).toMatchObject({ state: 'succeeded', revision: 3 });
  const posts = (await gh.calls()).filter(({ args }) => args.includes('POST'));
  expect(posts.map(({ args }) => args.slice(6))).toEqual([
    ['--raw-field', 'title=-F title=@/etc/passwd', '--raw-field', `body=${parameters.body}`],
  ]);

  for (let count = 0; count < 100; count++) await data('connections.changes.prepare', prepare('add', parameters));
  expect(await ask('connections.changes.inspect', { id: request.id })).toMatchObject({ ok: false }); // it has made room
  expect(await ask('connections.changes.prepare', request)).toMatchObject({ error: { code: 'CONNECTION_CONFLICT' } });
});

test('whatever goes wrong once a change was sent, nobody sends it again', async () => {
  const { gh, data, prepare } = await openAccount();
  const path = 'repos/Ada/Notes/issues/7';
  const answer = { number: 7, html_url: 'https://github.com/Ada/Notes/issues/7' };
  for (const [sent, found] of [
    [{ isOffline: true }, {}],
    ['', {}],
    [{ ...answer, html_url: 'https://github.com/Ada/Other/issues/7' }, { state: 'closed' }],
    [answer, { state: 'open' }],
  ]) {
    await gh.answer({ [`PATCH ${path}`]: sent, [`GET ${path}`]: found });
    const { id } = await data(
      'connections.changes.prepare',
      prepare('edit', { repository, number: 7, state: 'closed' }),
    );
    const before = (await gh.calls()).filter(({ args }) => args.includes('PATCH')).length;
    for (const _attempt of [1, 2]) {
      expect(await data('connections.changes.execute', { id, expectedRevision: 1, confirm: true })).toMatchObject({
        ...{ state: 'unknown', revision: 3, receipt: null },
      });
    }
    expect((await gh.calls()).filter(({ args }) => args.includes('PATCH'))).toHaveLength(before + 1);
  }
});

test('a change that the connector has not declared is not prepared', async () => {
  const { ask, prepare } = await openAccount();
  const proposals = [
    ['edit', { repository, number: 7 }],
    ['edit', { repository, title: 'New' }],
    ['add', { repository, title: 'New', number: 7 }],
    ['comment', { repository, number: 7, body: 'Yes', title: 'New' }],
    ['offer', { repository, title: 'New', head: 'topic' }],
    ['add', { repository: 'Ada/Other', title: 'New' }],
    ['add', { repository, title: 'New', labels: 'bug' }],
    ['pulls', { repository, title: 'New' }],
  ] as const;
  for (const [operation, parameters] of proposals) {
    const request = prepare(operation, parameters);
    expect(await ask('connections.changes.prepare', request), JSON.stringify(request)).toMatchObject({
      error: { code: 'INVALID_REQUEST' },
    });
  }
});
