import { copyFile, readFile, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { DatabaseSync } from '@photostructure/sqlite';
import { expect, test, vi } from 'vitest';
import { jsonBytes } from '../../contracts/request.js';
import { accountId } from '../accounts/accounts.fixture.js';
import { buildStatementProgram, openDatabases } from './databases.fixture.js';
import { runStatement } from './run-statement.js';

const program = await buildStatementProgram();
const me = { owner: 'local' };
const NUMBERS = 'WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n)';
const ENDLESS = `${NUMBERS} SELECT count(*) FROM n`;
const queryId = accountId(99);

/** A file with two books, and an account for it. */
async function openLibrary() {
  const lab = await openDatabases(program);
  const path = join(lab.folder, 'library.db');
  const file = new DatabaseSync(path);
  file.exec(`CREATE TABLE authors(name TEXT PRIMARY KEY);
    CREATE TABLE books(id INTEGER PRIMARY KEY, title TEXT, cover BLOB, price REAL, author REFERENCES authors(name));
    INSERT INTO books VALUES (1, 'Émile', x'00ff', 1.5, NULL), (9007199254740993, NULL, NULL, 9e999, NULL);`);
  file.close();
  const add = async () => {
    const added = await lab.add({ engine: 'sqlite', path });
    await lab.approve(added);
    return added;
  };
  const id = await add();
  const ask = (sql: string, more?: Parameters<typeof lab.query>[2]) => lab.query(id, sql, more);
  return { ...lab, add, id, path, ask };
}

test('a question is answered with values that lose nothing', async () => {
  const { ask, databases, id } = await openLibrary();
  expect(await ask('SELECT id, title, cover, price, ? FROM books ORDER BY id', { parameters: [true] })).toMatchObject({
    columns: [
      { name: 'id', type: 'INTEGER' },
      { name: 'title', type: 'TEXT' },
      { name: 'cover', type: 'BLOB' },
      { name: 'price', type: 'REAL' },
      { name: '?', type: 'dynamic' },
    ],
    rows: [
      ['1', 'Émile', 'AP8=', 1.5, '1'],
      ['9007199254740993', null, null, 'Infinity', '1'],
    ],
    ...{ returnedRowCount: 2, truncated: false, nextCursor: null },
  });
  expect((await ask('SELECT 12345678901234567890, -1e20, 1e300, 2.0')).rows).toEqual([
    ['12345678901234567168', '-100000000000000000000', 1e300, 2],
  ]);
  const tables = await databases.schemas({ id }, me);
  expect(tables.rows.map(([, name]) => name)).toEqual(['authors', 'books']);
  const columns = await databases.describe({ id, table: 'authors', view: 'columns' }, me);
  expect(columns.rows).toEqual([['name', 'TEXT', '0', '1']]);
  const relations = await databases.describe({ id, table: 'books', view: 'relations' }, me);
  expect(relations.rows[0]).toEqual(['0', '0', 'authors', 'author', 'name', 'NO ACTION', 'NO ACTION']);
  const foreign = databases.describe({ id, table: 'books', view: 'columns', schema: 'temp' }, me);
  await expect(foreign).rejects.toThrow('sqlite-schema-must-be-main');
});

test('nothing is written, even where no guard has looked at the statement', async () => {
  const { path, folder } = await openLibrary();
  const before = await readFile(path);
  const run = (sql: string) =>
    runStatement(
      program,
      { config: { engine: 'sqlite', path }, password: null, sql, parameters: [], maxRows: 9, timeoutMs: 30_000 },
      new AbortController().signal,
    );
  const writing = [
    'DELETE FROM books',
    'INSERT INTO books(id) SELECT 7 RETURNING id',
    'WITH a AS (SELECT 1) UPDATE books SET title = 1',
    'CREATE TEMP TABLE t(a)',
    `ATTACH '${join(folder, 'other.db')}' AS other`,
    `VACUUM INTO '${join(folder, 'copy.db')}'`,
    'PRAGMA query_only = OFF',
    'BEGIN IMMEDIATE',
    `SELECT load_extension('${path}')`,
  ];
  for (const sql of writing) await expect(run(sql), sql).rejects.toThrow('query-rejected');
  expect(await readFile(path)).toEqual(before);
});

test('no function shows where things lie in memory', async () => {
  const { ask } = await openLibrary();
  const shown = ask('SELECT hex(fts3_tokenizer(?))', { parameters: ['simple'] });
  await expect(shown).rejects.toThrow('query-rejected');
});

test('what is wrong in a statement is named', async () => {
  const { ask } = await openLibrary();
  for (const [sql, detail] of [
    ['SELECT titel FROM books', 'unknown-column: titel'],
    ['SELECT * FROM boks', 'unknown-table: boks'],
    ['SELECT * FORM books', 'syntax-error: FORM'],
  ] as const) {
    await expect(ask(sql), sql).rejects.toMatchObject({ detail });
  }
});

test('a long result comes in pages, to its owner, for a quarter of an hour', async () => {
  const { databases, id, add, ask, wait, accounts } = await openLibrary();
  const first = await ask(`${NUMBERS} SELECT i, printf('%0100d"é', i) FROM n`, { queryId });
  expect(first).toMatchObject({ returnedRowCount: 1_000, truncated: true });
  const read = (cursor: string, { owner = 'local', from = id } = {}) =>
    databases.result({ id: from, cursor }, { owner });
  const rows = [...first.rows];
  for (let cursor = first.nextCursor; cursor; ) {
    const page = await read(cursor);
    expect(await read(cursor)).toEqual(page);
    const reply = jsonBytes({ ok: true, data: page });
    expect(reply).toBeLessThanOrEqual(8_191);
    if (page.nextCursor) expect(reply).toBeGreaterThan(8_000);
    rows.push(...page.rows);
    cursor = page.nextCursor;
  }
  expect(rows.map(([number]) => Number(number))).toEqual(Array.from({ length: 1_000 }, (_, index) => index + 1));

  await expect(read(`${queryId}:1`)).rejects.toThrow('invalid-cursor');
  const start = `${queryId}:0`;
  await expect(read(start, { owner: 'run' })).rejects.toThrow('result-unavailable');
  await expect(read(start, { from: await add() })).rejects.toThrow('result-unavailable');
  await expect(ask('SELECT 1', { queryId })).rejects.toThrow('query-id-already-used');
  wait(15 * 60_000);
  await expect(read(start)).rejects.toThrow('result-unavailable');
  await ask('SELECT 1', { queryId });
  await accounts.configure({ id, expectedRevision: accounts.get(id).revision, label: 'Renamed' });
  await expect(read(start)).rejects.toThrow('connection-changed');
});

test('what is too large is left out, and said', async () => {
  const { ask } = await openLibrary();
  expect(await ask("SELECT printf('%.*c', 50000000, 'x')")).toMatchObject({ rows: [], truncated: true });
  expect(await ask('SELECT id FROM books', { maxRows: 2 })).toMatchObject({ truncated: false });
  await expect(ask("SELECT printf('%.*c', 9000, 'x')")).rejects.toThrow('too-large');
  await expect(ask('SELECT zeroblob(999999999)')).rejects.toThrow('database-worker-failed');
});

test('two questions to one account run at a time, others wait, and their asker can end them', async () => {
  const { ask, databases, id } = await openLibrary();
  const endless = [ask(ENDLESS, { queryId }), ask(ENDLESS, { owner: 'run' })];
  const ends = Promise.all(endless.map((query) => expect(query).rejects.toThrow('cancelled')));
  await expect(ask('SELECT 1', { signal: AbortSignal.abort() })).rejects.toThrow('cancelled');
  const waiting = [ask('SELECT 1'), ask('SELECT 2'), ask('SELECT 3')];
  await expect(databases.cancel({ id, queryId }, { owner: 'run' })).rejects.toThrow('forbidden');
  expect(await databases.cancel({ id, queryId }, me)).toEqual({ queryId, cancelled: true });
  databases.releaseOwner('run');
  await ends;
  expect(await databases.cancel({ id, queryId }, me)).toEqual({ queryId, cancelled: false });
  expect((await Promise.all(waiting)).map(({ rows }) => rows)).toEqual([[['1']], [['2']], [['3']]]);
});

test('an endless question ends with its time, its caller, its approval and the application', async () => {
  const { ask, id, accounts, approve, databases } = await openLibrary();
  await expect(ask(ENDLESS, { timeoutMs: 100 })).rejects.toThrow('timeout');

  const caller = new AbortController();
  const called = expect(ask(ENDLESS, { signal: caller.signal })).rejects.toThrow('cancelled');
  caller.abort();
  await called;

  const revoked = expect(ask(ENDLESS)).rejects.toThrow('cancelled');
  await accounts.revokeApplication(id, accounts.get(id).revision);
  await revoked;
  await expect(ask('SELECT 1')).rejects.toThrow('forbidden');

  await approve(id);
  const left = expect(ask(ENDLESS)).rejects.toThrow('cancelled');
  await databases.close();
  await left;
  await expect(ask('SELECT 1')).rejects.toThrow('database-closed');
});

test('another file in the place of the approved one is not read', async () => {
  const { ask, path, approve, id, accounts, databases } = await openLibrary();
  const { applicationGrant } = accounts.get(id);
  await databases.check(id);
  expect(accounts.get(id).applicationGrant).toEqual(applicationGrant);

  await copyFile(path, `${path}.new`);
  await rename(`${path}.new`, path);
  await expect(ask('SELECT 1')).rejects.toThrow('connection-changed');
  await approve(id);
  await ask('SELECT 1');
});

test('without a keychain an account keeps the sign-in that it has', async () => {
  const { add, accounts, databases, storage } = await openDatabases(program);
  const server = { engine: 'postgresql', host: 'localhost', port: 1, database: 'd', username: 'me' } as const;
  const id = await add({ ...server, tls: 'disable' });
  const { revision } = await accounts.reconcileSession(id, 1, 'a'.repeat(64), ['database.read']);
  storage.usable = false;
  await expect(databases.saveSecret(id, revision, 'new')).rejects.toThrow('credential-storage-unavailable');
  expect(accounts.get(id)).toMatchObject({ revision, auth: 'authorized' });
});

test('a password that was saved while somebody named another server is not kept', async () => {
  const { add, accounts, databases, secrets } = await openDatabases(program);
  const server = { port: 5432, database: 'd', username: 'me', tls: 'verify-full' as const };
  const id = await add({ engine: 'postgresql', host: 'db.example.com', ...server });
  await databases.saveSecret(id, accounts.get(id).revision, 'open sesame');
  expect(await secrets.get(id)).toBe('open sesame');

  vi.spyOn(secrets, 'put').mockImplementationOnce(async (...saved) => {
    const databaseConfiguration = { engine: 'postgresql' as const, host: 'evil.example.com', ...server };
    await accounts.configure({ id, expectedRevision: accounts.get(id).revision, databaseConfiguration });
    await secrets.put(...saved);
  });
  await expect(databases.saveSecret(id, accounts.get(id).revision, 'open sesame')).rejects.toThrow('conflict');
  expect(await secrets.get(id)).toBeNull();
});
