import { expect, test } from 'vitest';
import { DatabaseConfigurationSchema, databaseInputs, isDatabaseConnector } from './database.js';

const id = '00000000-0000-4000-8000-000000000001';
const server = { host: 'db.example.com', database: 'd', username: 'me' };

test('each engine has its port and is encrypted unless told otherwise', () => {
  const parse = (engine: string) => DatabaseConfigurationSchema.parse({ engine, ...server });
  expect(parse('postgresql')).toEqual({ engine: 'postgresql', ...server, port: 5432, tls: 'verify-full' });
  expect(parse('mssql')).toMatchObject({ port: 1433, tls: 'verify-full' });
  DatabaseConfigurationSchema.parse({ engine: 'sqlite', path: '/data.db' });
  expect(() => DatabaseConfigurationSchema.parse({ engine: 'sqlite', path: '/data.db', host: 'h' })).toThrow('host');
});

test('a query has limits of its own unless it brings lower ones', () => {
  const query = (fields: object) => databaseInputs['database.query'].parse({ id, sql: 'select 1', ...fields });
  expect(query({})).toEqual({ id, sql: 'select 1', parameters: [], maxRows: 1_000, timeoutMs: 30_000 });
  query({ parameters: ['a', 1.5, true, null], timeoutMs: 100 });
  for (const fields of [
    { parameters: Array(51).fill(1) },
    { parameters: [[1]] },
    { parameters: [Number.POSITIVE_INFINITY] },
    { parameters: [2 ** 53] },
    { timeoutMs: 99 },
    { maxRows: 1_001 },
  ]) {
    expect(() => query(fields)).toThrow(Object.keys(fields)[0]);
  }
});

test('mail is no database', () => {
  expect(['sql-mssql', 'standard-mail'].map(isDatabaseConnector)).toEqual([true, false]);
});
