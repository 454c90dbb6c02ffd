import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { installedVopra } from '../../src/connections/vopra/installed-vopra.js';
import { runningAgent } from '../../src/contracts/call.fixture.js';
import { VOPRA_CONNECTION_ID } from '../../src/contracts/connections/account.js';
import { openTestHost } from '../../src/host/host.fixture.js';
import { installTorvek, type TorvekWorld } from '../kit/torvek.js';
import { runFromSources, signIn } from './open-network.js';

const devices = Array.from({ length: 3_000 }, (_, n) => ({
  ipaddress: `10.0.${n >> 8}.${n & 255}`,
  hostname: '交換器',
}));
const collect = 'devices.snapshots.collect';

/** A host that is signed in. It can be closed and opened again over the same folder. */
async function openCollector(world: Partial<TorvekWorld> = {}) {
  runFromSources();
  const tool = await installTorvek({ answers: { 'device list': devices }, ...world });
  const outside = { vopra: installedVopra(tool.path, join(tool.folder, 'home')) };
  const host = await openTestHost({ outside });
  await host.data('vopra.auth.login', signIn);
  const inspect = (collectionId: string) => host.data('devices.snapshots.inspect', { collectionId });
  return {
    ...host,
    tool,
    outside,
    inspect,
    start: async (idempotencyKey: string) => (await host.data(collect, {}, { idempotencyKey })).collectionId,
    ended: (id: string) =>
      vi.waitFor(async () => {
        const batch = await inspect(id);
        if (batch.status === 'running') throw new Error('Still running.');
        return batch;
      }),
    /** Resolves when the tool has been asked for this. */
    asked: (...words: string[]) =>
      vi.waitFor(async () => {
        const isIt = ({ args }: { args: readonly string[] }) => words.every((word, place) => args[place] === word);
        expect((await tool.commands()).filter(isIt)).not.toEqual([]);
      }),
  };
}

test('an inventory is collected in slices while its request has long been answered', async () => {
  const { data, ask, start, ended, asked } = await openCollector({ waits: { device: 2_000 } });
  const id = await start('k');
  expect(await data(collect, {}, { idempotencyKey: 'k' })).toMatchObject({ collectionId: id, status: 'running' });
  expect(await ask(collect, {}, { idempotencyKey: 'other' })).toMatchObject({
    error: { code: 'INVALID_REQUEST', message: expect.stringContaining('A collection is active.') },
  });
  const disconnect = ask('connections.disconnect', { id: VOPRA_CONNECTION_ID, expectedRevision: 1 });
  for (const end of [ask('vopra.auth.logout', {}), ask('vopra.auth.login', signIn), disconnect]) {
    expect(await end).toMatchObject({ error: { code: 'EXECUTION_BUSY' } });
  }
  const elsewhere = await mkdtemp(join(tmpdir(), 'elsewhere-'));
  onTestFinished(() => rm(elsewhere, { recursive: true }));
  expect(await ask('settings.update', { workspaceDirectory: elsewhere })).toMatchObject({
    error: { code: 'EXECUTION_BUSY' },
  });

  expect(await ended(id)).toMatchObject({ status: 'complete', deviceCount: 3_000, unknown: 3_000, error: null });
  await asked('output', 'slice');
  const agent = runningAgent({ executionId: 'run-1' });
  const other = await data(collect, {}, { idempotencyKey: 'k', agent }); // at once: the first may still be ending
  expect(other.collectionId).not.toBe(id);
  await ended(other.collectionId);

  const found = { collectionId: id, ipaddress: '10.0.1.1', fields: ['hostname'] };
  const [query, comparison] = await Promise.all([
    data('devices.snapshots.query', found),
    data('devices.snapshots.compare', { beforeId: id, afterId: other.collectionId }),
  ]);
  expect(query).toMatchObject({ total: 1, items: [{ values: { hostname: '交換器' } }] });
  expect(comparison.counts.unchanged).toBe(3_000);
});

test('what is cancelled says so, and three questions are one too many', async () => {
  const { data, ask, start, asked, inspect } = await openCollector({ waits: { device: 600_000 }, isStubborn: true });
  const collectionId = await start('k');
  await asked('device');
  expect(await data('devices.snapshots.cancel', { collectionId })).toMatchObject({
    ...{ status: 'cancelled', error: 'Collection cancelled.' },
  });
  expect(await data('devices.snapshots.cancel', { collectionId })).toEqual(await inspect(collectionId));
  const questions = await Promise.all([1, 2, 3].map(() => ask('devices.snapshots.query', { collectionId })));
  expect(questions.map((answer) => !answer.ok && answer.error.message)).toEqual([
    ...[1, 2].map(() => expect.stringContaining('Collection has no complete snapshot.')),
    expect.stringContaining('Two history queries are active'),
  ]);
});

test('nothing is published of an inventory that cannot be trusted', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { ask, start, ended, asked, tool } = await openCollector({ waits: { device: 500 } });
  const failed = async (key: string, change: () => Promise<unknown>) => {
    const id = await start(key);
    await asked('device');
    await change();
    const { status, error } = await ended(id);
    expect(await ask('devices.snapshots.devices', { collectionId: id })).toMatchObject({ ok: false });
    return [status, error];
  };
  const other = { state: 'signed-in', account: 'guest', rootUrl: signIn.rootUrl, expiry: '' };
  const elsewhere = () => writeFile(join(tool.folder, 'home', 'session.json'), JSON.stringify(other));
  expect(await failed('1', elsewhere)).toEqual([
    ...['failed', 'VOPRA session changed during collection; snapshot was not published.'],
  ]);
  await tool.change({ answers: { 'device list': [devices[0], devices[0]] }, waits: {} });
  expect(await failed('2', async () => {})).toEqual([
    ...['failed', 'Inventory validation or database commit failed; no complete snapshot was published.'],
  ]);
  const logged = vi.mocked(console.error).mock.calls.flat();
  expect(logged.at(-1)).toMatchObject({ cause: { message: 'The inventory has 10.0.0.0 twice.' } });
  await tool.change({ answers: {} });
  expect(await failed('3', async () => {})).toEqual([
    ...['failed', 'torvek command failed, timed out or exceeded its output limit.'],
  ]);
  await tool.change({ isReachable: false });
  expect(await failed('4', async () => {})).toEqual([
    ...['failed', 'Sign in to a reachable VOPRA root before collecting.'],
  ]);
});

test('a collection ends with the application', async () => {
  const { directory, close, start, asked, outside } = await openCollector({ waits: { device: 600_000 } });
  const id = await start('k');
  await asked('device');
  await close();
  const again = await openTestHost({ folder: directory, outside });
  const inspected = await again.data('devices.snapshots.inspect', { collectionId: id });
  expect(inspected).toMatchObject({ status: 'cancelled', error: 'Collection cancelled.' });
});

test('without the device tool, saved inventories can still be read', async () => {
  const { data, ask } = await openTestHost();
  expect(await ask(collect, {})).toMatchObject({
    error: { code: 'EXECUTION_FAILED', message: expect.stringContaining('VOPRA integration unavailable.') },
  });
  expect(await data('devices.snapshots.list', {})).toEqual({ items: [], nextCursor: null, complete: true });
  expect(await data('connectors.list', {})).not.toMatchObject({ connectors: [{ id: 'vopra' }] });
});
