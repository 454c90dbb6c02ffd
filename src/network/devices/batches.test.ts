import { expect, test, vi } from 'vitest';
import { sha256 } from '../../kernel/json.js';
import { fail, finish, inspect, list, recover, start } from './batches.js';
import { input, macOf, openHistory, pagesOf } from './history.fixture.js';
import { devicesIn } from './inventory.js';
import { devices, read } from './saved-devices.js';

const listed = (given: object) => input('devices.snapshots.list', given);

test('a request keeps its batch, whatever became of it', async () => {
  const { database } = await openHistory();
  const { fresh, batch } = start(database, 'user:k');
  expect([fresh, batch.status, batch.sourceId, batch.deviceCount]).toEqual([true, 'running', null, 0]);
  fail(database, batch.collectionId, 'failed', 'No.');
  recover(database);
  fail(database, batch.collectionId, 'cancelled', 'Too late.');
  const again = start(database, 'user:k');
  expect(again).toMatchObject({
    fresh: false,
    batch: { status: 'failed', error: 'No.', collectionId: batch.collectionId },
  });
});

test('a batch that has ended meanwhile is published no more', async () => {
  const { database, begin } = await openHistory();
  const id = begin();
  recover(database);
  expect(() => finish(database, id, devicesIn(JSON.stringify([{ mac: macOf(1) }])))).toThrow('runs no longer');
  expect(inspect(database, id)).toMatchObject({ status: 'interrupted', deviceCount: 0 });
  expect(database.all('SELECT * FROM device_snapshots')).toEqual([]);
  expect(() => devices(database, input('devices.snapshots.devices', { collectionId: id }))).toThrow('no complete');
});

test('batches are listed by their start, four on a page', async () => {
  vi.useFakeTimers({ now: Date.parse('2027-01-01T00:00:00Z'), toFake: ['Date'] });
  const { database, begin, collect } = await openHistory();
  expect(list(database, listed({}))).toEqual({ items: [], nextCursor: null, complete: true });
  const ids = [1, 2, 3].flatMap((hour) => {
    vi.setSystemTime(Date.parse(`2027-01-01T0${hour}:00:00Z`));
    return [begin(), begin(), collect([])];
  });
  vi.useRealTimers();
  const pages = pagesOf((cursor) => list(database, listed({ cursor })));
  expect(pages.map(({ items, complete }) => [items.length, complete])).toEqual([
    [4, false],
    [4, false],
    [1, true],
  ]);
  const found = pages.flatMap(({ items }) => items);
  expect(found.map(({ collectionId }) => collectionId).sort()).toEqual(ids.sort());
  expect(found.map(({ startedAt }) => startedAt)).toEqual(
    found
      .map(({ startedAt }) => startedAt)
      .toSorted()
      .reverse(),
  );

  const until = (before: string) => list(database, listed({ before })).items.length;
  expect([until('2027-01-01T09:00:00+08:00'), until('2027-01-01T08:59:59+08:00')]).toEqual([3, 0]);
  const sourceId = `vopra:${sha256('https://root.test').slice(0, 32)}`;
  expect(list(database, listed({ sourceId })).items).toHaveLength(3);
  const cursor = pages[0]?.nextCursor ?? '';
  expect(() => list(database, listed({ cursor, sourceId }))).toThrow('Cursor does not match this query.');
});

test('a record is read in parts that split no character', async () => {
  const { database, collect } = await openHistory();
  const lengthWith = (hostname: string) => {
    const record = devicesIn(JSON.stringify([{ mac: macOf(1), hostname }]))[0]?.record;
    return [...JSON.stringify(record)].length;
  };
  const collectionId = collect(
    [0, 1].map((more) => ({ mac: macOf(more + 1), hostname: '😀'.repeat(700 - lengthWith('') + more) })),
  );
  const pages = [1, 2].map((number) =>
    pagesOf((cursor) =>
      read(database, input('devices.snapshots.read', { collectionId, deviceId: macOf(number), cursor })),
    ),
  );
  expect(pages.map((parts) => parts.map(({ content }) => [...content].length))).toEqual([[700], [700, 1]]);
  const text = pages[1]?.map(({ content }) => content).join('') ?? '';
  expect(JSON.parse(text)).toMatchObject({ mac: macOf(2), agentVersion: '' });
  expect(pages[1]?.[1]).toMatchObject({ sha256: sha256(text), totalBytes: Buffer.byteLength(text), complete: true });

  const cursor = pages[1]?.[0]?.nextCursor ?? '';
  const other = input('devices.snapshots.read', { collectionId, deviceId: macOf(1), cursor });
  expect(() => read(database, other)).toThrow('Cursor does not match this query.');
  const unknown = input('devices.snapshots.read', { collectionId, deviceId: macOf(9) });
  expect(() => read(database, unknown)).toThrow('absence does not prove offline');
});

test('what an earlier version has saved gets its digest when it is read', async () => {
  const { database, collect } = await openHistory();
  const collectionId = collect([{ mac: macOf(1), hostname: 'ü' }]);
  const first = input('devices.snapshots.read', { collectionId, deviceId: macOf(1) });
  const known = read(database, first);
  database.run('UPDATE device_snapshots SET record_hash = NULL, record_bytes = NULL, record_chars = NULL');
  expect(read(database, first)).toEqual(known);
});

test('devices are listed by id, eight on a page, and counted by their state', async () => {
  const { database, collect } = await openHistory();
  const isonline = [true, 'false', null];
  const collectionId = collect(Array.from({ length: 27 }, (_, n) => ({ mac: macOf(n), isonline: isonline[n % 3] })));
  const all = pagesOf((cursor) => devices(database, input('devices.snapshots.devices', { collectionId, cursor })));
  expect(all.map(({ items, total }) => [items.length, total])).toEqual([8, 8, 8, 3].map((length) => [length, 27]));
  expect(all.flatMap(({ items }) => items).map(({ deviceId }) => deviceId)).toEqual(
    Array.from({ length: 27 }, (_, n) => macOf(n)),
  );
  const offline = pagesOf((cursor) =>
    devices(database, input('devices.snapshots.devices', { collectionId, online: 'offline', cursor })),
  );
  expect(offline.map(({ items, total }) => [items.length, total])).toEqual([
    [8, 9],
    [1, 9],
  ]);
});
