import { mkdtempSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { openDatabase, type SchemaStep } from './database.js';
import { keepDatabase } from './kept-database.js';

const root = mkdtempSync(join(tmpdir(), 'kept-'));
afterAll(() => rmSync(root, { recursive: true, force: true }));

const steps: SchemaStep[] = [{ version: 1, change: (database) => database.script('CREATE TABLE notes (text TEXT)') }];

test('one connection serves all calls, until another file stands in its place', async () => {
  const path = join(root, 'here/notes.sqlite');
  const open = keepDatabase(steps);
  const first = await open(path);
  first.run('INSERT INTO notes VALUES (?)', 'old');
  expect(await open(path)).toBe(first);
  renameSync(join(root, 'here'), join(root, 'there'));
  expect((await open(path)).all('SELECT * FROM notes')).toEqual([]);
  expect((await open(join(root, 'there/notes.sqlite'))).all('SELECT * FROM notes')).toEqual([{ text: 'old' }]);
});

test('what the engine writes beside the file changes nothing, and a link in its place is refused', async () => {
  const path = join(root, 'beside/notes.sqlite');
  const open = keepDatabase(steps);
  const first = await open(path);
  writeFileSync(`${path}-wal`, '');
  expect(await open(path)).toBe(first);
  rmSync(`${path}-wal`);
  symlinkSync(join(root, 'elsewhere'), `${path}-wal`);
  await expect(open(path)).rejects.toThrow();
});

test('a file that another program has brought to a newer version meanwhile is left alone', async () => {
  const path = join(root, 'newer/notes.sqlite');
  const open = keepDatabase(steps);
  await open(path);
  (await openDatabase(path, [...steps, { version: 2, change: () => {} }])).close();
  await expect(open(path)).rejects.toMatchObject({ code: 'database-newer' });
});
