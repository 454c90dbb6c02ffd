import { execFileSync } from 'node:child_process';
import * as fs from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { z } from 'zod';
import { JsonStore } from './json-store.js';
import { textMap } from './records.js';

vi.mock('node:fs/promises', { spy: true });

const schema = z.strictObject({ count: z.int(), names: textMap(z.string()) });
let folder: string;
let path: string;
beforeEach(async () => {
  folder = await fs.mkdtemp(join(tmpdir(), 'json-store-'));
  path = join(folder, 'state', 'names.json');
});
afterEach(() => fs.rm(folder, { recursive: true }));
const open = () => new JsonStore({ path, schema, initial: () => ({ count: 0, names: new Map() }), maxBytes: 10_000 });

test('updates at once build on each other; refused ones change nothing', async () => {
  const store = open();
  const updates = Array.from({ length: 60 }, (_, i) =>
    store.update((current) => {
      if (i % 3 === 0) throw new Error('refused');
      current.names.set(`${i}`, 'x');
      return { ...current, count: i % 3 === 1 ? current.count + 1 : 0.5 };
    }),
  );
  const results = await Promise.allSettled(updates);
  expect(results.filter((result) => result.status === 'fulfilled')).toHaveLength(20);
  const saved = await open().read();
  expect(saved).toEqual(await store.read());
  expect([saved.count, saved.names.size]).toEqual([20, 20]);
});

test('keeps keys that mean something to plain objects', async () => {
  const names = ['__proto__', 'constructor', 'toString', '10', ''];
  await open().update(() => ({ count: 1, names: new Map(names.map((name) => [name, name])) }));
  expect([...(await open().read()).names.keys()].sort()).toEqual(names.sort());
});

test.each([
  ['half a file', '{"count": 1, "na'],
  ['a foreign field', '{"count": 1, "names": {}, "more": 1}'],
  ['broken UTF-8', Buffer.from('{"count":1,"names":{"a":"\xff"}}', 'latin1')],
  ['an empty file', ''],
  ['more than the cap', `{"count": 1, "names": {}}${' '.repeat(10_000)}`],
])('%s is refused and keeps its bytes', async (_, damaged) => {
  await fs.mkdir(join(folder, 'state'));
  await fs.writeFile(path, damaged);
  const store = open();
  await expect(store.read()).rejects.toThrow('names.json');
  await expect(store.update((current) => current)).rejects.toThrow('names.json');
  expect(await fs.readFile(path)).toEqual(Buffer.from(damaged));
  await fs.writeFile(path, '{"count": 7, "names": {}}');
  expect((await store.update((current) => current)).count).toBe(7);
});

test('never follows a link, waits for a pipe or writes more than it can read', async () => {
  await fs.mkdir(join(folder, 'state'));
  await fs.writeFile(join(folder, 'elsewhere.json'), '{"count": 1, "names": {}}');
  await fs.symlink(join(folder, 'elsewhere.json'), path);
  await expect(open().read()).rejects.toMatchObject({ code: 'unreadable' });
  await fs.rm(path);
  if (process.platform !== 'win32') {
    execFileSync('mkfifo', [path]);
    await expect(open().read()).rejects.toMatchObject({ code: 'unreadable' });
    await fs.rm(path);
  }
  const names = new Map([['long', 'x'.repeat(10_000)]]);
  await expect(open().update(() => ({ count: 1, names }))).rejects.toMatchObject({ code: 'too-large' });
  expect(await open().read()).toMatchObject({ count: 0 });
});

test('an unchanged file costs one look at its entry; an edit by hand is seen', async () => {
  const store = open();
  const saved = await store.update((current) => ({ ...current, count: 1 }));
  vi.clearAllMocks();
  expect(await store.read()).toBe(saved);
  const calls = Object.entries(fs).flatMap(([name, call]) =>
    vi.isMockFunction(call) ? call.mock.calls.map(() => name) : [],
  );
  expect(calls).toEqual(['lstat']);

  await fs.writeFile(path, '{"count":2,"names":{}}'); // as long as before
  expect((await store.read()).count).toBe(2);
  expect((await store.update((current) => ({ ...current, count: current.count + 1 }))).count).toBe(3);
});

test('the shared value cannot be changed by a reader', async () => {
  const store = open();
  const saved = await store.update((current) => current);
  expect(() => Object.assign(saved, { count: 5 })).toThrow(TypeError);
});

test('a revision keeps what it does not touch, and writes only a new value', async () => {
  const store = open();
  expect(await store.revise((current) => current)).toMatchObject({ count: 0 });
  await expect(fs.stat(path)).rejects.toMatchObject({ code: 'ENOENT' });
  const first = await store.revise((current) => ({ ...current, names: new Map([['a', 'b']]) }));
  const next = await store.revise((current) => ({ ...current, count: current.count + 1 }));
  expect(next.names).toBe(first.names);
  expect(await open().read()).toEqual({ count: 1, names: new Map([['a', 'b']]) });
});
