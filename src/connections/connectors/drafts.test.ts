import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { KeptDefinitionSchema } from '../../contracts/connections/transport-definition.js';
import { openTestHost } from '../../host/host.fixture.js';
import { definitionHash } from '../accounts/connector-registry.js';
import { echo, openEchoAccount } from './echo-connector.fixture.js';

const conflict = { error: { code: 'CONNECTION_CONFLICT' } };
const invalid = { error: { code: 'INVALID_REQUEST' } };

test('a connector works exactly as the user has read it, until it is saved again', async () => {
  const host = await openTestHost();
  const { data, ask } = host;
  const first = await data('connectors.save', { definition: echo, expectedRevision: 0 });
  expect(await ask('connectors.save', { definition: echo, expectedRevision: 0 })).toMatchObject(conflict);
  const second = await data('connectors.save', { definition: { ...echo, label: 'New' }, expectedRevision: 1 });
  const activation = { id: 'echo', expectedRevision: 2, confirm: true };
  expect(await ask('connectors.activate', { ...activation, hash: first.hash })).toMatchObject(conflict);
  await data('connectors.activate', { ...activation, hash: second.hash });
  await data('connectors.save', { definition: echo, expectedRevision: 3 });

  const id = await openEchoAccount(host, 4);
  const read = { id, action: 'connector.read', operation: 'say', parameters: { text: '$HOME; -e *' } };
  expect(await data('connections.read', read)).toMatchObject({ content: '$HOME; -e *\n', source: 'cli:echo/say' });
  expect(await ask('connections.read', { ...read, parameters: { text: '-n' } })).toMatchObject({
    error: { invalidParameters: ['input:leading-option'] },
  });
  await data('connectors.save', { definition: echo, expectedRevision: 6 });
  expect(await ask('connections.read', read)).toMatchObject({ error: { code: 'CONNECTION_READ_FAILED' } });
  expect(await data('connections.access.status', { id, capabilities: ['connector.read'] })).toMatchObject({
    ...{ approved: false, nextAction: 'unavailable' },
  });
});

test('a connector that nobody uses can be put away, and comes back when it is saved', async () => {
  const host = await openTestHost();
  const { data, ask } = host;
  const id = await openEchoAccount(host);
  const remove = async (target: { id: string; kind: string }) => {
    const { impact } = await data('connections.removal.preview', target);
    return ask('connections.removal.commit', { ...target, impact, confirm: true });
  };
  const connector = { id: 'echo', kind: 'connector' };
  expect(await remove(connector)).toMatchObject({ error: { message: expect.stringContaining('saved account(s)') } });
  expect(await remove({ id, kind: 'connection' })).toMatchObject({ ok: true });
  expect(await remove(connector)).toMatchObject({ ok: true });
  expect(await data('connectors.drafts')).toMatchObject({ drafts: [] });
  expect(await data('connectors.draft', { id: 'echo' })).toMatchObject({ archived: true, active: false, revision: 3 });
  await data('connectors.save', { definition: echo, expectedRevision: 3 });
  const { drafts } = await data('connectors.drafts');
  expect(drafts).toMatchObject([{ active: false, revision: 4 }]);
  expect(drafts[0]).not.toHaveProperty('archived');

  for (let count = 1; count < 20; count++) {
    await data('connectors.save', { definition: { ...echo, id: `echo-${count}` }, expectedRevision: 0 });
  }
  expect(await ask('connectors.save', { definition: { ...echo, id: 'one-more' }, expectedRevision: 0 })).toMatchObject(
    invalid,
  );
});

test('whoever writes a definition is told what is wrong with it, and what it is made of', async () => {
  const { data, ask } = await openTestHost();
  const [say] = echo.operations;
  const save = (change: object) => ask('connectors.save', { definition: { ...echo, ...change }, expectedRevision: 0 });
  expect(await save({ executable: '/bin/bash', operations: [say, say] })).toMatchObject({
    error: {
      invalidParameters: ['executable', 'operations'],
      message: expect.stringContaining('Use a CLI executable, not a command shell; Duplicate operation ID'),
    },
  });
  const many = Array.from({ length: 12 }, (_, count) => ({ ...say, id: `Not ${count}` }));
  const { error } = (await save({ operations: many })) as { error: { invalidParameters: string[] } };
  expect(error.invalidParameters).toHaveLength(8);
  const large = Array.from({ length: 12 }, (_, count) => ({ ...say, id: `say${count}`, description: 'é'.repeat(200) }));
  expect(await save({ operations: large })).toMatchObject({
    error: { invalidParameters: ['definition'], message: expect.stringContaining('Definition exceeds 5000 bytes.') },
  });
  expect(await save({ id: 'standard-mail' })).toMatchObject(invalid);
  expect(await save({ id: 'vopra' })).toMatchObject(invalid);

  expect(await data('connectors.contract', { section: 'definition' })).toMatchObject({
    properties: { operations: { description: 'See operation section; definition limit 5000 bytes' } },
    additionalProperties: false,
  });
  const { properties } = await data('connectors.contract', { section: 'operation' });
  expect(Object.keys(properties)).toContain('verify');
});

test('no connector runs a program that agents can change after its approval', async () => {
  const { ask, directory } = await openTestHost();
  const running = (program: string) => {
    const [say] = echo.operations;
    const operations = [{ ...say, argv: [program, '{{text}}'] }];
    return ask('connectors.save', {
      definition: { ...echo, executable: process.execPath, operations },
      expectedRevision: 0,
    });
  };
  for (const place of ['agents/writer/work', 'output']) {
    expect(await running(`--import=${directory}/./${place}/a.mjs`)).toMatchObject(invalid);
  }
  expect(await running(`${directory}/tools/a.mjs`)).toMatchObject({ ok: true });
});

test('what was approved before the rules became stricter goes on, and is saved by the new ones', async () => {
  const executable = '/usr/bin/env';
  const operations = echo.operations.map((operation) => ({ ...operation, argv: ['echo', ...operation.argv] }));
  const definition = KeptDefinitionSchema.parse({ ...echo, executable, operations });
  const at = '2026-01-01T00:00:00.000Z';
  const draft = { definition, revision: 1, hash: definitionHash(definition), active: true, updatedAt: at };
  const creation = {
    ...{ id: crypto.randomUUID(), needs: {}, custom: { transport: 'cli', executable, authentication: 'auto' } },
    ...{ revision: 1, state: 'active', connectorId: null, connectionId: null, setupId: null, mappings: [] },
    ...{ createdAt: at, updatedAt: at },
  };
  const state = JSON.stringify({ version: 1, connections: [], drafts: [draft], creations: [creation] });
  const { data, ask } = await openTestHost({
    prepare: (directory) => writeFile(join(directory, 'connections.json'), state),
  });
  expect(await data('connections.creation.list')).toMatchObject({ creations: [creation] });
  const capabilities = ['connector.read'];
  const { connection } = await data('connections.connect', {
    connectorId: echo.id,
    agentId: 'dar-idovad',
    capabilities,
  });
  const { id, revision: expectedRevision } = connection;
  await data('connections.access.approve', { id, expectedRevision, capabilities, confirm: true });
  const read = { id, action: 'connector.read', operation: 'say', parameters: { text: 'hello' } };
  expect(await data('connections.read', read)).toMatchObject({ content: 'hello\n' });
  expect(await ask('connectors.save', { definition, expectedRevision: 1 })).toMatchObject(invalid);
});
