import { expect, test } from 'vitest';
import type { ConnectionReadResultSchema, ConnectionReadSchema } from '../../contracts/connections/reads.js';
import { ConnectionReadError } from '../errors.js';
import type { ReadValue } from '../outside-adapters.js';
import { ConnectionResults } from './results.js';

const id = '00000000-0000-4000-8000-000000000001';
const read = (operation: string): ConnectionReadSchema => ({ id, action: 'connector.read', operation });
const capacity = { reason: 'read-capacity' };

/** Reads what the test says; the account has the revision that it says. */
function openResults(changes: Partial<ReadValue> = {}) {
  const lab = { now: 0, revision: 1, calls: 0, answer: async () => 'a'.repeat(30_000) };
  const results = new ConnectionResults(
    {
      assert(_id, _action, revision) {
        if (revision !== lab.revision) throw new ConnectionReadError('connection-changed');
      },
      async read({ action }) {
        lab.calls++;
        const content = await lab.answer();
        const value = { content, source: 's', format: 'text', partial: false, nextPageToken: null } as const;
        return { ...value, action, fetchedAt: new Date(lab.now).toISOString(), revision: lab.revision, ...changes };
      },
    },
    { get: () => lab as never },
    () => lab.now,
  );
  const rest = async (page: ConnectionReadResultSchema, owner?: string): Promise<string> =>
    page.nextCursor === null
      ? page.content
      : page.content + (await rest(await results.result({ id, cursor: page.nextCursor }, owner), owner));
  return { lab, results, rest };
}

test('pages hold what a reply can carry, and never half a character', async () => {
  const { lab, results, rest } = openResults({ nextPageToken: '2' });
  const text = `${'"'.repeat(13_823)}\u{1f600}\n\u0001ü`;
  lab.answer = async () => text;
  const first = await results.read(read('items'));
  expect([first.content.length, first.completeness]).toEqual([13_823, 'more-content']);
  expect(await rest(first)).toBe(text);
  lab.answer = async () => 'a'.repeat(27_648);
  expect(await results.read(read('letters'))).toMatchObject({ nextCursor: null, completeness: 'more-results' });
  lab.answer = async () => '';
  expect(await results.read(read('nothing'))).toMatchObject({ content: '', nextCursor: null });
});

test('an equal request of the same owner is answered from what is there, unless the account has changed', async () => {
  const { lab, results } = openResults();
  const first = await results.read(read('items'));
  expect(await results.read(read('items'))).toEqual(first);
  expect((await results.read(read('items'), undefined, 'run')).nextCursor).not.toBe(first.nextCursor);
  expect(lab.calls).toBe(2);
  lab.revision = 2;
  const cursor = first.nextCursor ?? '';
  await expect(results.result({ id, cursor })).rejects.toMatchObject({ reason: 'connection-changed' });
  await results.read(read('items'));
  lab.now += 300_000;
  await results.read(read('items'));
  expect(lab.calls).toBe(4);
});

test('a cursor is good for its owner, its account and the places that it was given for', async () => {
  const { results } = openResults();
  const { nextCursor } = await results.read(read('items'), undefined, 'run');
  const cursor = nextCursor ?? '';
  const place = { id, cursor };
  const other = { id: id.replace('1', '2'), cursor };
  for (const [request, owner] of [
    [place, 'other'],
    [other, 'run'],
    [{ id, cursor: `${cursor}0x` }, 'run'],
  ] as const) {
    await expect(results.result(request, owner)).rejects.toMatchObject({ reason: 'not-found' });
  }
  const forged = { id, cursor: cursor.replace(/\d+$/, (offset) => String(Number(offset) + 1)) };
  await expect(results.result(forged, 'run')).rejects.toMatchObject({ reason: 'invalid-response' });
  results.clearOwner('run');
  await expect(results.result(place, 'run')).rejects.toMatchObject({ reason: 'not-found' });
});

test('four reads at a time, and four unfinished results for each owner', async () => {
  const { lab, results, rest } = openResults();
  const pages = [];
  for (const name of ['a', 'b', 'c', 'd']) pages.push(await results.read(read(name)));
  await expect(results.read(read('e'))).rejects.toMatchObject(capacity);
  await results.read(read('e'), undefined, 'run');
  for (const page of pages) await rest(page);

  let release = () => {};
  const waiting = new Promise<string>((resolve) => {
    release = () => resolve('');
  });
  lab.answer = () => waiting;
  const reads = ['f', 'g', 'h', 'i'].map((name) => results.read(read(name), undefined, name));
  const next = results.read(read('j')); // those of others are no reason to refuse it
  expect(lab.calls).toBe(9);
  release();
  await Promise.all([...reads, next]);
  lab.answer = async () => {
    throw new ConnectionReadError('unreachable');
  };
  for (let count = 0; count < 6; count++) {
    await expect(results.read(read('k'))).rejects.toMatchObject({ reason: 'unreachable' });
  }
});

test('finished results make room for new ones, unfinished ones do not', async () => {
  const { lab, results, rest } = openResults();
  const megabytes = (count: number) => async () => 'a'.repeat(count * 2 ** 20);
  lab.answer = megabytes(8);
  const first = await results.read(read('a'));
  const second = await results.read(read('b'));
  await expect(results.read(read('c'))).rejects.toMatchObject(capacity);
  await rest(first);
  await results.read(read('c'));
  await expect(results.result({ id, cursor: first.nextCursor ?? '' })).rejects.toMatchObject({ reason: 'not-found' });
  expect(await results.result({ id, cursor: second.nextCursor ?? '' })).toMatchObject({ completeness: 'more-content' });
  lab.answer = async () => 'a'.repeat(8 * 2 ** 20 + 1);
  await expect(results.read(read('d'))).rejects.toMatchObject({ reason: 'too-large' });
});
