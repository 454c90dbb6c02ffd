import { expect, test } from 'vitest';
import type { ConnectedAccounts } from '../../connections/service.js';
import { databaseInputs } from '../../contracts/connections/database.js';
import { mailInputs } from '../../contracts/connections/mail.js';
import { type Envelope, failure } from '../../contracts/failure.js';
import { type Family, Refusal } from '../../contracts/operation.js';
import { createRegistry } from '../../contracts/registry.js';
import { app } from '../../contracts/status.js';
import {
  createTestInvoker,
  databaseAccount,
  mailAccount,
  noRecords,
  type TestRequest,
  type TestRun,
} from './invoker.fixture.js';

const creator: TestRun = { as: 'create-agent' };

test.each<TestRequest>([
  ['agents.create', { name: 'A', codemode: true, resourceSelection: {} }],
  ['skills.library.import'],
  ['execution.start'],
  ['agents.archive', { agentId: 'writer' }],
  ['agents.update', { agentId: 'writer', expectedRevision: 1, patch: { ontologyAccess: 'none' } }],
])('the creator of agents may do what the user may: %s', async (...request) => {
  expect(await createTestInvoker().ask(request, creator)).toEqual({ ok: true, data: 'done' });
  expect(await createTestInvoker().ask(request, { id: 'create-agent', ownership: 'system' })).toMatchObject({
    ok: false,
  });
});

test.each<TestRequest>([
  ['connections.credential.save'],
  ['skills.credentials.save'],
  ['vopra.auth.login'],
  ['provider.key.save'],
  ['provider.auth.submit'],
  ['connections.access.approve'],
  ['agents.connections.approve'],
  ['connections.changes.execute'],
  ['connectors.activate'],
  ['output.delete'],
  ['output.clean'],
  ['output.saveAs'],
  ['output.reveal'],
  ['output.report'],
  ['execution.cancel'],
  ['agents.delete', { agentId: 'create-agent' }],
  ['vopra.cli.run', { args: ['config', 'import', '/home/me/letter.txt'] }],
  ['agents.memory.read', { agentId: 'writer' }],
  ['agents.memory.forget', { agentId: 'create-agent', sourceQuote: 'W' }],
  ['schedules.control', { scheduleId: 'running', action: 'cancel' }],
])('secrets, approvals, outputs and its own end stay out of its reach: %s', async (...request) => {
  const { ask, passed } = createTestInvoker();
  expect(await ask(request, creator)).toMatchObject({ ok: false });
  expect(passed).toEqual([]);
});

test('what an agent makes, and what the creator starts, counts as the work of an agent', async () => {
  const { ask, passed } = createTestInvoker();
  const connectionSources = [{ connectionId: mailAccount, capabilities: ['mail.read'] }];
  await ask(['agents.create', { name: 'A' }], { connectionSources });
  await ask(['execution.start'], creator);
  await ask(['connections.connect', { agentId: 'other' }]);
  const run = { workspace: '/workspace', root: '/workspace/output', executionId: expect.any(String) };
  expect(passed).toMatchObject([
    { agent: { ...run, agentId: 'writer', connectionSources } },
    { agent: { ...run, agentId: 'create-agent' } },
    { agent: { ...run, agentId: 'writer' }, input: { agentId: 'writer' } },
  ]);
});

test('the primary assistant sets up the desktop and connects accounts for others', async () => {
  const { ask } = createTestInvoker();
  const assistant: TestRun = { as: 'dar-idovad', enabledConnectors: [] };
  expect(await ask(['settings.update', { desktop: {} }], assistant)).toMatchObject({ ok: true });
  const account = { connectorId: 'standard-mail' };
  expect(await ask(['connections.connect', account], assistant)).toMatchObject({ ok: true });
  expect(await ask(['connections.login', account], assistant)).toMatchObject({ ok: false });
});

test('an isolated run can be kept from more', async () => {
  const policy = ({ operation }: { operation: string }) => {
    if (operation.startsWith('vopra.')) throw new Refusal('INVALID_REQUEST', 'Outside of this run.');
  };
  const { ask } = createTestInvoker({ policy });
  for (const run of [creator, {}]) {
    expect(await ask(['vopra.cli.help'], run)).toMatchObject({ error: { code: 'INVALID_REQUEST' } });
    expect(await ask(['agents.list'], run)).toMatchObject({ ok: true });
  }
});

const contract = { ...app['app.status'], summary: '' };
const registry = createRegistry([
  { 'mail.folders': { ...contract, input: mailInputs['mail.folders'] } },
  { 'database.schemas': { ...contract, input: databaseInputs['database.schemas'] } },
] satisfies Family[]);
const mayRead: TestRun = {
  enabledConnectors: ['standard-mail', 'sql-sqlite'],
  selectedConnectionIds: [mailAccount, databaseAccount],
};

function testAccounts(envelope: Envelope) {
  const events: unknown[] = [];
  const accounts = {
    guard: async (_context, sources, call) => {
      events.push(...(await sources()));
      return call();
    },
    release: () => void events.push('released'),
  } as Partial<ConnectedAccounts> as ConnectedAccounts;
  return { events, ...createTestInvoker({ accounts, registry, invoke: async () => ({ envelope, text: '' }) }) };
}

test('where no accounts are kept, nothing of them is read', async () => {
  const { ask, passed } = createTestInvoker({ registry });
  for (const request of [
    ['mail.folders', { id: mailAccount }],
    ['database.schemas', { id: databaseAccount }],
  ] satisfies TestRequest[]) {
    expect(await ask(request, mayRead)).toMatchObject({ error: { code: 'CONNECTION_READ_FAILED' } });
  }
  expect(passed).toEqual([]);
});

test('accounts are read under the approval of the user, and only those of the task', async () => {
  const { ask, events } = testAccounts({ ok: true, data: ['INBOX'] });
  const folders: TestRequest = ['mail.folders', { id: mailAccount }];
  expect(await ask(folders, mayRead)).toEqual({ ok: true, data: ['INBOX'] });
  expect(events).toEqual([{ connectionId: mailAccount, capabilities: ['mail.read'] }]);

  const refusals: [string, TestRequest, TestRun][] = [
    ['INVALID_REQUEST', ['mail.folders', { id: 'first' }], mayRead],
    ['AGENT_PROTECTED', folders, { ...mayRead, selectedConnectionIds: [] }],
    ['AGENT_PROTECTED', folders, { ...mayRead, enabledConnectors: [] }],
    ['AGENT_CONFLICT', folders, { ...mayRead, isHandedOver: true }],
  ];
  for (const [code, request, run] of refusals) expect(await ask(request, run)).toMatchObject({ error: { code } });
});

test('a read that fails leaves nothing behind, and shows no more than the service wants to tell', async () => {
  const schemas: TestRequest = ['database.schemas', { id: databaseAccount }];
  const told = testAccounts(failure('CONNECTION_READ_FAILED', 'database.schemas', [], 'The file is locked.'));
  expect(await told.ask(schemas, mayRead)).toMatchObject({ error: { message: expect.stringContaining('is locked') } });
  expect(told.events).toContain('released');
  const untold = testAccounts(failure('INTERNAL_ERROR', 'database.schemas', [], 'password=secret'));
  const { error } = (await untold.ask(schemas, mayRead)) as { error: { message: string } };
  expect(error.message).toMatch(/Check selected connection and application permission\.$/);
});

test('what all agents know is open to each whose model may hear of accounts', async () => {
  let refusal: string | undefined;
  const { ask } = createTestInvoker({
    vopra: { available: () => true },
    ontology: {
      exists: async () => true,
      connectionSources: async () => [{ connectionId: mailAccount, capabilities: ['mail.read'] }],
    },
    earlierWork: { refusalToHear: async () => refusal } as never,
  });
  expect(await ask(['ontology.search'])).toMatchObject({ ok: true });
  refusal = 'Not with this model.';
  for (const run of [{}, creator]) {
    expect(await ask(['ontology.search'], run)).toMatchObject({ error: { message: refusal } });
  }
});

test('what a run has heard of accounts that its agent lacks keeps it from no work of its own', async () => {
  const { ask } = createTestInvoker({ vopra: { available: () => true } });
  const connectionSources = [{ connectionId: mailAccount, capabilities: ['mail.read'] }];
  const run = { prompt: 'Remember: tab.', memoryWritesAllowed: true, connectionSources };
  const remember: TestRequest = ['agents.memory.save', { agentId: 'writer', sourceQuote: 'Remember: tab.' }];
  expect(await ask(remember, run)).toMatchObject({ ok: true });
  // Its own account has to be approved still.
  const refused = { error: { code: 'AGENT_PROTECTED' } };
  expect(await ask(remember, { ...run, connections: connectionSources })).toMatchObject(refused);
});

test('the work of a run that reads an account while it is shown stays closed', async () => {
  const executionId = '00000000-0000-4000-8000-000000000009';
  let hasRead = false;
  const { ask } = createTestInvoker({
    records: { ...noRecords, find: async () => ({ outcome: { target: { id: 'reader' } } }) as never },
    earlierWork: { refusalOf: async () => (hasRead ? 'It has read a mail.' : undefined) } as never,
    async invoke() {
      hasRead = true;
      return { envelope: { ok: true, data: 'A mail.' }, text: '' };
    },
  });
  const refused = { ok: false, error: { message: expect.stringContaining('It has read a mail.') } };
  expect(await ask(['execution.output', { executionId }])).toMatchObject(refused);
});
