import { spawnSync } from 'node:child_process';
import {
  chmodSync,
  chownSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { chmod, type FileHandle, open } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { type Database, openDatabase, type SchemaStep } from './database.js';
import { keepDatabase } from './kept-database.js';

vi.mock('node:fs/promises', { spy: true });

const root = mkdtempSync(join(tmpdir(), 'database-'));
afterAll(() => rmSync(root, { recursive: true, force: true }));

let folder: string;
let path: string;
beforeEach(() => {
  folder = join(mkdtempSync(join(root, 'x')), '.kept');
  path = join(folder, 'notes.sqlite');
});

const steps: SchemaStep[] = [
  { version: 2, change: (database) => database.script('CREATE TABLE notes (text TEXT UNIQUE) STRICT') },
  { version: 3, change: (database) => database.script("INSERT INTO notes VALUES ('third')") },
];
const texts = (database: Database) => database.all<{ text: string }>('SELECT text FROM notes').map(({ text }) => text);
const add = (database: Database, ...texts: string[]) =>
  texts.map((text) => database.run('INSERT INTO notes VALUES (?)', text));

test('creates folder and file for the user alone, and takes each step once', async () => {
  (await openDatabase(path, steps.slice(0, 1))).close();
  chmodSync(path, 0o644);
  for (let time = 0; time < 2; time++) {
    const database = await openDatabase(path, steps);
    expect([database.version, texts(database)]).toEqual([3, ['third']]);
    expect(database.get('PRAGMA synchronous')).toEqual({ synchronous: 3 }); // what was answered outlasts a power cut
    database.close();
  }
  expect([statSync(folder).mode & 0o777, statSync(path).mode & 0o777]).toEqual([0o700, 0o600]);
});

test('does not ask the engine to flush folders where none can be flushed', async () => {
  const sync = () => Promise.reject(Object.assign(new Error('fsync'), { code: 'EINVAL' }));
  const handle: Partial<FileHandle> = { sync, close: async () => {} };
  vi.mocked(open).mockResolvedValue(handle as FileHandle);
  onTestFinished(() => void vi.mocked(open).mockReset());
  const database = await openDatabase(path, steps);
  expect(database.get('PRAGMA synchronous')).toEqual({ synchronous: 2 }); // with 3, each change would fail
  database.close();
});

test('writes on a drive that keeps no modes, and only reads what somebody else could read', async () => {
  const refused = Object.assign(new Error('chmod'), { code: 'EPERM' });
  vi.mocked(chmod).mockRejectedValueOnce(refused);
  const database = await openDatabase(path, steps);
  expect(database.isReadOnly).toBe(false);
  database.close();
  expect(readdirSync(folder)).toEqual(['notes.sqlite']);
  if (process.getuid?.() !== 0) return; // nobody else can give a file away
  chownSync(path, 1, 1);
  vi.mocked(chmod).mockRejectedValueOnce(refused);
  expect((await openDatabase(path, steps)).isReadOnly).toBe(true);
});

test('makes no folder on the disk below when the one of the workspace is away', async () => {
  const workspace = dirname(folder);
  rmSync(workspace, { recursive: true });
  await expect(openDatabase(path, steps)).rejects.toMatchObject({ code: 'ENOENT' });
  expect(existsSync(workspace)).toBe(false);
});

test('leaves a file alone that a newer version has written', async () => {
  (await openDatabase(path, steps)).close();
  const before = readFileSync(path);
  await expect(openDatabase(path, steps.slice(0, 1))).rejects.toMatchObject({ code: 'database-newer' });
  expect(readFileSync(path).equals(before)).toBe(true);
});

test('a step that fails leaves the version before it', async () => {
  const broken = { version: 4, change: (database: Database) => void add(database, 'fourth', 'third') };
  await expect(openDatabase(path, [...steps, broken])).rejects.toThrow('UNIQUE');
  const database = await openDatabase(path, steps);
  expect([database.version, texts(database)]).toEqual([3, ['third']]);
  database.close();
});

test.each(['', '/notes.sqlite', '/notes.sqlite-journal', '/notes.sqlite-wal', '/notes.sqlite-shm'])(
  'refuses a link at "%s", even one that leads nowhere',
  async (name) => {
    if (name) mkdirSync(folder);
    symlinkSync(join(root, 'elsewhere'), folder + name);
    await expect(openDatabase(path)).rejects.toMatchObject({ code: 'database-link', parameters: [folder + name] });
  },
);

test('what a transaction did is undone when it fails, and its lock is free', async () => {
  const [one, two] = [await openDatabase(path, steps), await openDatabase(path, steps)];
  expect(() => one.transaction(() => add(one, 'a', 'a'))).toThrow('UNIQUE');
  expect(two.transaction(() => add(two, 'b'))).toEqual([1]);
  expect(texts(one).sort()).toEqual(['b', 'third']);
  one.close();
  two.close();
});

/** As on a disk that may only be read; false where nobody can make one. */
function protect(): boolean {
  if (process.getuid?.() !== 0) {
    chmodSync(folder, 0o500);
    onTestFinished(() => chmodSync(folder, 0o700));
    return process.platform !== 'win32';
  }
  const { status } = spawnSync('mount', ['--bind', folder, folder]);
  if (status !== 0) return false;
  onTestFinished(() => void spawnSync('umount', [folder]));
  return spawnSync('mount', ['-o', 'remount,ro,bind', folder]).status === 0;
}

test('reads on a disk that may not be written to, also what is old, unfinished or not there', async (context) => {
  const writeAhead = (database: Database) => void database.get('PRAGMA journal_mode = WAL');
  const writer = await openDatabase(path, steps.slice(0, 1), writeAhead);
  add(writer, 'first');
  mkdirSync(join(folder, 'torn.sqlite-wal'));
  writeFileSync(join(folder, 'torn.sqlite'), '');
  const before = readdirSync(folder);
  if (!protect()) return context.skip();
  const database = await openDatabase(path, steps, writeAhead);
  expect([database.isReadOnly, texts(database)]).toEqual([true, ['first', 'third']]);
  const refusal = expect.objectContaining({ code: 'database-unusable', detail: `${path} may not be written to.` });
  expect(() => add(database, 'x')).toThrow(refusal);
  expect(() => database.transaction(() => {})).toThrow(refusal);
  expect(texts(await openDatabase(join(folder, 'missing.sqlite'), steps))).toEqual(['third']);
  const open = keepDatabase(steps, writeAhead);
  const copy = await open(path);
  expect(await open(path)).toBe(copy);
  add(writer, 'later'); // its files were open before
  expect(texts(await open(path))).toEqual(['first', 'later', 'third']);
  await expect(openDatabase(join(folder, 'torn.sqlite'))).rejects.toThrow();
  expect(readdirSync(folder)).toEqual(before);
  expect(readdirSync(tmpdir()).filter((name) => name.startsWith('read-only-'))).toEqual([]);
  writer.close();
});

test('refuses texts that the engine would change without a word', async () => {
  const database = await openDatabase(path, steps);
  for (const text of ['a\0b', 'a\ud800b']) {
    expect(() => add(database, text)).toThrow(expect.objectContaining({ code: 'INVALID_REQUEST' }));
  }
  add(database, '😀 Ä');
  expect(texts(database)).toEqual(['third', '😀 Ä']);
  database.close();
});

test('says that a file is locked, full or no database', async () => {
  const [one, two] = [await openDatabase(path, steps), await openDatabase(path, steps)];
  one.transaction(() => {
    expect(() => two.transaction(() => {})).toThrow(expect.objectContaining({ code: 'database-locked' }));
  });
  one.script('PRAGMA max_page_count = 4');
  expect(() => add(one, 'x'.repeat(50_000))).toThrow(expect.objectContaining({ code: 'database-full' }));
  one.close();
  two.close();
  const other = join(folder, 'other.sqlite');
  writeFileSync(other, 'Dear diary'.repeat(500));
  await expect(openDatabase(other)).rejects.toMatchObject({ code: 'database-damaged' });
});
