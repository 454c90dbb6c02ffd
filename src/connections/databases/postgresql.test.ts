import { createServer } from 'node:net';
import { beforeAll, describe, expect, test, vi } from 'vitest';
import { buildStatementProgram, openDatabases } from './databases.fixture.js';
import { pooler, postgresPrograms, startPooler, startPostgres } from './postgres-server.fixture.js';

const program = await buildStatementProgram();
const server = { engine: 'postgresql', host: '127.0.0.1', database: 'd', username: 'me', tls: 'disable' } as const;

test.each(['disable', 'verify-full'] as const)('a server that never answers (%s) holds nobody up', async (tls) => {
  const silent = createServer((socket) => socket.on('error', () => {})).listen(0, '127.0.0.1');
  await vi.waitFor(() => expect(silent.listening).toBe(true));
  const { port } = silent.address() as { port: number };
  const { add, databases } = await openDatabases(program);
  const caller = new AbortController();
  const id = await add({ ...server, port, tls });
  const checked = expect(databases.check(id, caller.signal)).rejects.toThrow('cancelled');
  silent.once('connection', () => caller.abort());
  await checked;
  silent.close();
});

describe.skipIf(!postgresPrograms)('with a real server', () => {
  let postgres: Awaited<ReturnType<typeof startPostgres>>;
  beforeAll(async () => {
    postgres = await startPostgres(String(postgresPrograms));
    await postgres.sql(`CREATE TABLE numbers AS SELECT i, i * 1.10 AS price FROM generate_series(1, 1000000) i;
      CREATE FUNCTION clear() RETURNS bigint LANGUAGE sql AS 'DELETE FROM numbers RETURNING 1'`);
    return postgres.close;
  });

  async function openAccount(config = postgres.config) {
    const lab = await openDatabases(program);
    const id = await lab.add(config);
    const save = (password: string) => lab.databases.saveSecret(id, lab.accounts.get(id).revision, password);
    await save(postgres.password);
    await lab.approve(id);
    return { ...lab, id, save, ask: (sql: string, more?: Parameters<typeof lab.query>[2]) => lab.query(id, sql, more) };
  }
  const working = () => postgres.sql("SELECT count(*) FROM pg_stat_activity WHERE application_name = 'ziveveze-doz'");

  test('values keep every digit, and of a million rows a thousand are read', async () => {
    const { ask } = await openAccount();
    const page = await ask('SELECT i, price, null FROM numbers WHERE i > $1 ORDER BY i', { parameters: [999_998] });
    expect(page.rows).toEqual([
      ['999999', '1099998.90', null],
      ['1000000', '1100000.00', null],
    ]);
    expect(await ask('SELECT * FROM numbers')).toMatchObject({ returnedRowCount: 1_000, truncated: true });
    expect(await ask('SELECT i FROM numbers WHERE false')).toMatchObject({
      columns: [{ name: 'i', type: '23' }],
      rows: [],
    });
    const late = "SELECT CASE WHEN i > 63 THEN repeat('x', 2500000) END FROM generate_series(1, 200) i";
    expect(await ask(late)).toMatchObject({ returnedRowCount: 63, truncated: true });
  });

  test('a day can be read by everybody, whatever is usual at the server', async () => {
    await postgres.sql("ALTER ROLE owner SET datestyle = 'SQL, DMY'");
    const { ask } = await openAccount();
    expect((await ask("SELECT DATE '2027-02-03'")).rows).toEqual([['2027-02-03']]);
  });

  test('the owner of everything can change nothing', async () => {
    const { ask } = await openAccount();
    for (const sql of ['WITH a AS (DELETE FROM numbers RETURNING 1) SELECT * FROM a', 'SELECT clear()']) {
      await expect(ask(sql)).rejects.toThrow('query-rejected');
    }
    await expect(ask("SELECT set_config('transaction_read_only', 'off', false), clear()")).rejects.toThrow(
      'query-failed',
    );
    expect(await postgres.sql('SELECT count(*) FROM numbers')).toBe('1000000');
  });

  test('what is wrong in a statement is named as it stands there, and nothing of the data', async () => {
    const { ask } = await openAccount();
    for (const [sql, detail] of [
      ["SELECT 'é', prise FROM numbers", 'unknown-column: prise'],
      ['SELECT i FROM public."No Such"', 'unknown-table: public."No Such"'],
      ['SELECT i FORM numbers WHERE', 'syntax-error: numbers'],
      ['SELECT i, count(*) FROM numbers', 'column-needs-group-by: i'],
      ["SELECT CAST('secret' || i AS int) FROM numbers", 'value-not-convertible'],
    ] as const) {
      await expect(ask(sql), sql).rejects.toMatchObject({ detail });
    }
  });

  test('a statement ends on the server too: with its time, a lock, and the approval', async () => {
    const { ask, accounts, id } = await openAccount();
    await expect(ask('SELECT pg_sleep(60)', { timeoutMs: 200 })).rejects.toThrow('timeout');
    const lock = postgres.sql('BEGIN; LOCK TABLE numbers; SELECT pg_sleep(60)').catch(() => 'ended');
    const locked = () => postgres.sql("SELECT count(*) FROM pg_locks WHERE mode = 'AccessExclusiveLock' AND granted");
    await vi.waitFor(async () => expect(await locked()).toBe('1'));
    await expect(ask('SELECT * FROM numbers')).rejects.toThrow('lock-timeout');
    await postgres.sql("SELECT pg_terminate_backend(pid) FROM pg_locks WHERE mode = 'AccessExclusiveLock'");
    await lock;

    const revoked = expect(ask('SELECT pg_sleep(60)')).rejects.toThrow('cancelled');
    await vi.waitFor(async () => expect(await working()).toBe('1'));
    await accounts.revokeApplication(id, accounts.get(id).revision);
    await revoked;
    await vi.waitFor(async () => expect(await working()).toBe('0'));
  });

  test.skipIf(!pooler)('through a pooler, what was stopped gives its only connection back', async () => {
    const config = await startPooler(String(pooler), postgres);
    const { ask } = await openAccount(config);
    const caller = new AbortController();
    const stopped = expect(ask('SELECT pg_sleep(60)', { signal: caller.signal })).rejects.toThrow('cancelled');
    await vi.waitFor(async () => expect(await working()).toBe('1'));
    caller.abort();
    await stopped;
    expect((await ask('SELECT i FROM numbers WHERE i = 7')).rows).toEqual([['7']]);
  });

  test('a wrong password voids what was approved, and is told to nobody', async () => {
    const { save, databases, id, accounts } = await openAccount();
    await save('hunter2');
    expect(accounts.get(id)).toMatchObject({ auth: 'needs-login', applicationGrant: null });
    const failure = await databases.check(id).catch((error: unknown) => error);
    expect(failure).toMatchObject({ detail: 'sign-in-refused' });
  });

  test('what keeps an account from its server has a name', async () => {
    const { add, databases } = await openDatabases(program);
    for (const [change, detail] of [
      [{ port: 9 }, 'server-unreachable'],
      [{ host: 'no.invalid' }, 'server-unknown'],
      [{ username: 'nobody' }, 'sign-in-refused'],
      [{ tls: 'verify-full' }, 'encryption-failed'],
    ] as const) {
      const id = await add({ ...postgres.config, ...change });
      await expect(databases.check(id), detail).rejects.toMatchObject({ detail });
    }
  });
});
