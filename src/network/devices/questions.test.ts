import { expect, test } from 'vitest';
import { compare } from './comparison.js';
import { input, macOf, openHistory, pagesOf } from './history.fixture.js';
import { query } from './question.js';

const network = ['10.0.0.10', '10.0.0.9', '10.0.0.100', '192.168.1.1'].map((ipaddress, n) => ({
  ...{ mac: macOf(n + 1), ipaddress, hostname: `Switch-${n}`, group: n % 2 ? 'core' : 'edge', isonline: n < 3 },
  ...(n === 3 && { modelname: "M' OR 1=1 --" }),
}));

test.each([
  [{ where: [{ field: 'ipaddress', op: 'gt', value: '10.0.0.9' }] }, [4]],
  [{ where: [{ field: 'ipaddress', op: 'lte', value: '10.0.0.10' }] }, [1]],
  [{ where: [{ field: 'ipaddress', op: 'prefix', value: '10.0.0.10' }] }, [1, 3]],
  [{ where: [{ field: 'ipaddress', op: 'contains', value: '.10' }] }, [1, 3]],
  [{ where: [{ field: 'kernel', op: 'contains', value: '' }] }, [1, 2, 3, 4]],
  [{ where: [{ field: 'kernel', op: 'prefix', value: '' }] }, [1, 2, 3, 4]],
  [{ where: [{ field: 'hostname', op: 'eq', value: 'switch-1' }] }, []],
  [{ where: [{ field: 'modelname', op: 'eq', value: "M' OR 1=1 --" }] }, [4]],
  [{ where: [{ field: 'modelname', op: 'eq', value: "x' OR 1=1 --" }] }, []],
  [{ online: 'online', where: [{ field: 'group', op: 'ne', value: 'core' }] }, [1, 3]],
  [{ ipaddress: '10.0.0.9', hostname: 'Switch-1' }, [2]],
  [{ deviceId: macOf(3), online: 'offline' }, []],
] as const)('%j finds %j', async (filter, numbers) => {
  const { database, collect } = await openHistory();
  const found = query(database, input('devices.snapshots.query', { collectionId: collect(network), ...filter }));
  expect(found).toMatchObject({ total: numbers.length, groups: null, complete: true });
  expect(found.items.map(({ deviceId }) => deviceId)).toEqual(numbers.map(macOf));
});

test('a record without the field meets no condition', async () => {
  const { database, collect } = await openHistory();
  const collectionId = collect(network);
  database.run("UPDATE device_snapshots SET record_json = json_remove(record_json, '$.kernel')");
  const where = [{ field: 'kernel', op: 'ne', value: 'x' }];
  expect(query(database, input('devices.snapshots.query', { collectionId, where })).total).toBe(0);
});

test('long values are named, and pages continue exactly one question', async () => {
  const { database, collect } = await openHistory();
  const devices = Array.from({ length: 9 }, (_, n) => ({ mac: macOf(n + 1), hostname: 'x'.repeat(78 + (n % 2)) }));
  const collectionId = collect(devices);
  const ask = (more: object) => query(database, input('devices.snapshots.query', { collectionId, ...more }));
  const pages = pagesOf((cursor) => ask({ fields: ['hostname', 'mac'], cursor }));
  expect(pages.map(({ items, total }) => [items.length, total])).toEqual([
    [4, 9],
    [4, null],
    [1, null],
  ]);
  const [first, second] = pages[0]?.items ?? [];
  expect(first).toMatchObject({ values: { hostname: 'x'.repeat(78), mac: macOf(1) }, omittedFields: [] });
  expect(second).toMatchObject({ values: { mac: macOf(2) }, omittedFields: ['hostname'] });

  const cursor = pages[0]?.nextCursor ?? '';
  const { checksum: _, ...unchecked } = JSON.parse(Buffer.from(cursor, 'base64url').toString());
  const forged = Buffer.from(JSON.stringify(unchecked)).toString('base64url');
  const asked = { fields: ['hostname', 'mac'] };
  for (const wrong of [{ cursor }, { ...asked, cursor: forged }, { ...asked, cursor: `x${cursor.slice(1)}` }]) {
    expect(() => ask(wrong)).toThrow('Copy nextCursor exactly');
  }
});

test('records are counted by one or two fields', async () => {
  const { database, collect } = await openHistory();
  const groups = ['b', 'a', 'c', 'x'.repeat(100), 'b', 'd'];
  const devices = groups.map((group, n) => ({ mac: macOf(n + 1), group, type: n % 2 }));
  const collectionId = collect(devices);
  const ask = (more: object) => query(database, input('devices.snapshots.query', { collectionId, ...more }));
  const pages = pagesOf((cursor) => ask({ groupBy: ['group'], cursor }));
  expect(pages.map(({ items, total }) => [items, total])).toEqual([
    [[], 6],
    [[], null],
  ]);
  expect(pages.flatMap((page) => page.groups ?? [])).toEqual([
    { values: { group: 'a' }, omittedFields: [], count: 1, representativeDeviceId: macOf(2) },
    { values: { group: 'b' }, omittedFields: [], count: 2, representativeDeviceId: macOf(1) },
    { values: { group: 'c' }, omittedFields: [], count: 1, representativeDeviceId: macOf(3) },
    { values: { group: 'd' }, omittedFields: [], count: 1, representativeDeviceId: macOf(6) },
    { values: {}, omittedFields: ['group'], count: 1, representativeDeviceId: macOf(4) },
  ]);
  expect(ask({ groupBy: ['type', 'group'], where: [{ field: 'group', op: 'eq', value: 'b' }] }).groups).toHaveLength(1);
});

test('two inventories are compared device by device', async () => {
  const { database, collect } = await openHistory();
  const changed = network.map((device, n) => ({ ...device, timestamp: `${n}`, ...(n === 1 && { isonline: 'gone' }) }));
  const beforeId = collect(network);
  const afterId = collect([...changed.slice(1), { ipaddress: '10.0.0.11', isonline: false }]);
  const ask = (more: object) => compare(database, input('devices.snapshots.compare', { beforeId, afterId, ...more }));
  expect(ask({})).toMatchObject({
    counts: { 'first-observed': 1, 'not-observed': 1, changed: 1, unchanged: 2 },
    items: [
      { deviceId: macOf(1), kind: 'not-observed', changedFields: [], beforeOnline: 'online', afterOnline: null },
      {
        deviceId: macOf(2),
        kind: 'changed',
        changedFields: ['isonline'],
        beforeOnline: 'online',
        afterOnline: 'unknown',
      },
      { deviceId: '10.0.0.11', kind: 'first-observed', beforeOnline: null, afterOnline: 'offline' },
    ],
    nextCursor: null,
  });
  expect(ask({ fields: ['timestamp'], deviceId: macOf(3) })).toMatchObject({ counts: { changed: 1, unchanged: 0 } });
  const pages = pagesOf((cursor) => ask({ fields: ['timestamp'], cursor }));
  expect(pages.map(({ items, counts }) => [items.length, counts?.changed])).toEqual([
    [4, 3],
    [1, undefined],
  ]);
  expect(ask({ afterId: beforeId })).toMatchObject({ counts: { unchanged: 4 }, items: [] });

  database.run(
    "UPDATE device_snapshots SET record_json = json_remove(record_json, '$.ap') WHERE collection_id = ?",
    afterId,
  );
  expect(ask({ deviceId: macOf(4) }).items).toMatchObject([{ changedFields: ['ap'] }]);
});

test('only inventories of one service are compared, the older with the newer', async () => {
  const { database, collect, begin } = await openHistory();
  const [one, other, unfinished] = [collect([]), collect([], 'https://other.test'), begin()];
  database.run("UPDATE collections SET started_at = '2026-01-01T00:00:00.000Z' WHERE id = ?", one);
  const later = collect([]);
  const ask = (beforeId: string, afterId: string) => () =>
    compare(database, input('devices.snapshots.compare', { beforeId, afterId }));
  expect(ask(one, other)).toThrow('same known source');
  expect(ask(later, one)).toThrow('must not be newer');
  expect(ask(one, unfinished)).toThrow('no complete snapshot');
  expect(ask(one, later)()).toMatchObject({ items: [] });
});
