import { expect, test } from 'vitest';
import { openTestHost } from '../../../host/host.fixture.js';
import { activate, echo, openEchoAccount } from '../echo-connector.fixture.js';

const id = '00000000-0000-4000-8000-000000000003';
const needs = {
  intent: 'Follow my notes',
  service: 'Notes',
  requirements: [
    { id: 'read', description: 'Read notes', access: 'read' },
    { id: 'edit', description: 'Change notes', access: 'write' },
  ],
  targetMode: 'task',
};
const notes = {
  ...{ id: 'notes', label: 'Notes', transport: 'gh-rest', repository: 'ada/notes' },
  operations: [
    { id: 'issues', description: 'Notes', resource: 'issues' },
    { id: 'edit', description: 'Edit', resource: 'update-issue' },
  ],
};
const conflict = { error: { code: 'CONNECTION_CONFLICT' } };

async function openRequest(start: object) {
  const host = await openTestHost();
  let { creation } = await host.data('connections.creation.start', { id, ...start });
  const send = (change: object) =>
    host.ask('connections.creation.update', { id, expectedRevision: creation.revision, ...change });
  return {
    ...host,
    send,
    update: async (change: object) => {
      const { data } = (await send(change)) as {
        data: { creation: typeof creation; phase: string; gaps: { reason: string }[] };
      };
      creation = data.creation;
      return [data.phase, ...data.gaps.map(({ reason }) => reason)];
    },
  };
}

test('a wish becomes a connection step by step, and what rests on a change falls with it', async () => {
  const host = await openRequest({ intent: needs.intent });
  const { data, send, update } = host;
  expect(await data('connections.creation.inspect', { id })).toMatchObject({ phase: 'clarify' });
  expect(await update({ needs })).toEqual(['discover']);
  expect(await send({ connectorId: 'nowhere' })).toMatchObject({ error: { code: 'CONNECTOR_UNAVAILABLE' } });
  await data('connectors.save', { definition: notes, expectedRevision: 0 });
  const missing = (access: string) => `No active ${access} capability mapped to this requirement.`;
  expect(await update({ connectorId: 'notes' })).toEqual(['review', missing('read'), missing('write')]);
  const map = (requirementId: string, access: string) => ({ requirementId, capabilityId: `connector.${access}` });
  expect(await send({ mappings: [map('edit', 'read')] })).toMatchObject({ error: { code: 'INVALID_REQUEST' } });
  await activate(host, notes, 1);
  const fixed = 'This definition fixes a target; the request requires task-time targets.';
  expect(await update({ mappings: [map('read', 'read')] })).toEqual(['capability-gap', missing('write'), fixed]);

  const { repository: _, ...anywhere } = notes;
  await activate(host, anywhere, 3);
  const mappings = [map('read', 'read'), map('edit', 'write')];
  expect(await update({ mappings })).toEqual(['connect']);
  expect(await update({ state: 'paused' })).toEqual(['paused']);
  expect(await update({ state: 'active', needs: { ...needs, intent: 'Other' } })).toEqual([
    ...['capability-gap', missing('read'), missing('write')],
  ]);
  const connectionId = await openEchoAccount(host);
  expect(await send({ connectionId })).toMatchObject({ error: { code: 'INVALID_REQUEST' } });
  expect(await update({ connectorId: 'echo', connectionId, mappings: [map('read', 'read')] })).toEqual([
    ...['capability-gap', missing('write')],
  ]);
});

test('the same start gives the same request, whatever has become of it, and no other', async () => {
  const { data, ask, send } = await openRequest(needs);
  await send({ state: 'cancelled' });
  expect(await data('connections.creation.start', { id, ...needs })).toMatchObject({ phase: 'cancelled' });
  expect(await ask('connections.creation.start', { id, ...needs, intent: 'Other' })).toMatchObject(conflict);
  expect(await send({ state: 'active' })).toMatchObject(conflict); // by somebody who has not seen the last change
  expect(await data('connections.creation.list')).toMatchObject({ creations: [{ id, revision: 2 }] });
});

test('the connection uses the program that the user has named', async () => {
  const custom = { transport: 'cli', executable: '/bin/cat', authentication: 'auto' };
  const host = await openRequest({ ...needs, custom });
  await activate(host, echo);
  const other = 'The proposed transport, service location or authentication does not match your setup settings.';
  expect(await host.update({ connectorId: 'standard-mail' })).toEqual([
    ...['capability-gap', 'This setup needs a custom CLI/API implementation, not a system connection.'],
  ]);
  expect(await host.update({ connectorId: 'echo' })).toEqual(['capability-gap', other]);
  expect(await host.update({ custom: { ...custom, executable: '/bin/echo' } })).toEqual(['discover']);
  expect(await host.update({ connectorId: 'echo' })).not.toContain(other);
});
