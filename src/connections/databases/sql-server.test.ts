import { expect, test, vi } from 'vitest';
import { buildStatementProgram } from './databases.fixture.js';
import { runStatement } from './run-statement.js';
import { answers, startSqlServer, unknownDatabase } from './sql-server.fixture.js';

const program = await buildStatementProgram();

interface Asked {
  /** What the server says to the sign-in, when it is no welcome. */
  greeting: readonly number[];
  tls: 'disable' | 'verify-full';
  maxRows: number;
  /** Ends the statement when the server has it. */
  isStopped: boolean;
}

async function ask(
  answer: readonly number[],
  { tls = 'disable', maxRows = 9, isStopped, greeting }: Partial<Asked> = {},
) {
  const { port, heard } = await startSqlServer(answer, greeting);
  const server = { engine: 'mssql', host: '127.0.0.1', port, database: 'd', username: 'me', tls } as const;
  const question = { sql: 'SELECT @p1', parameters: ['a', 1, true, null], maxRows, timeoutMs: 20_000 };
  const caller = new AbortController();
  const work = runStatement(program, { config: server, password: 'open sesame', ...question }, caller.signal);
  const result = work.catch((error: Error) => error.message);
  if (isStopped) await vi.waitFor(() => expect(heard).toContain(0x03));
  if (isStopped) caller.abort();
  return { result: await result, heard };
}

test('the answer of a server is read by position, as far as it is wanted', async () => {
  const columns = [
    { name: 'id', type: 'Int' },
    { name: 'title', type: 'NVarChar' },
  ];
  expect((await ask(answers.rows)).result).toMatchObject({
    columns,
    rows: [
      [7, 'Émile'],
      [8, null],
    ],
    truncated: false,
  });
  expect((await ask(answers.endless, { maxRows: 1 })).result).toMatchObject({ rows: [[7]], truncated: true });
  expect((await ask(answers.money)).result).toBe('sqlserver-cast-exact-numeric-to-varchar');
});

test('a statement that is stopped is stopped on the server', async () => {
  const { result, heard } = await ask(answers.silence, { isStopped: true });
  expect(result).toBe('cancelled');
  expect(heard.at(-1)).toBe(0x06);
});

test('a server that does not encrypt is told no password', async () => {
  const { result, heard } = await ask(answers.rows, { tls: 'verify-full' });
  expect(result).toBe('encryption-failed');
  expect(heard).toEqual([0x12]);
});

test('whoever cannot get in learns what stands in the way', async () => {
  expect((await ask([], { greeting: unknownDatabase })).result).toBe('database-unknown');
  const nobody = {
    engine: 'mssql',
    host: 'localhost',
    port: 1,
    database: 'd',
    username: 'me',
    tls: 'disable',
  } as const;
  const question = { config: nobody, password: 'x', sql: 'SELECT 1', parameters: [], maxRows: 1, timeoutMs: 20_000 };
  const { signal } = new AbortController();
  await expect(runStatement(program, question, signal)).rejects.toThrow('server-unreachable');
});
