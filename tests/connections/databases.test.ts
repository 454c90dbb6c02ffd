import { join } from 'node:path';
import { DatabaseSync } from '@photostructure/sqlite';
import { expect, test, vi } from 'vitest';
import { openWorkingHost } from './working-host.js';

const capabilities = ['database.read'];

test('an agent asks a database, until its access is taken back in the middle of a question', async () => {
  vi.stubEnv('NODE_OPTIONS', `--import ${new URL('../kit/program-sources.mjs', import.meta.url).href}`);
  const { data, home, approve, provider, createAgent, begin, ended, revisionOf } = await openWorkingHost();
  const path = join(home, 'library.db');
  const file = new DatabaseSync(path);
  file.exec("CREATE TABLE books(title TEXT); INSERT INTO books VALUES ('Émile')");
  file.close();
  const { id } = await data('connections.create', {
    ...{ id: crypto.randomUUID(), connectorId: 'sql-sqlite', label: 'Library' },
    databaseConfiguration: { engine: 'sqlite', path },
  });
  expect(await data('database.test', { id, expectedRevision: 1 })).toMatchObject({ authenticated: true });
  await approve(id, capabilities);
  const connections = [{ connectionId: id, capabilities }];
  const resourceSelection = { tools: ['ruruvevev'], plugins: [], skills: [], connections };
  const agentId = await createAgent({ name: 'Librarian', resourceSelection });

  const ask = (sql: string) => [{ call: 'database_query', arguments: { id, sql } }];
  const endless = 'WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) SELECT count(*) FROM n';
  provider.script(ask('SELECT title FROM books'), ask('DELETE FROM books'), ask(endless), [{ text: 'No access.' }]);
  const run = await begin(agentId);
  await vi.waitFor(() => expect(provider.requests).toHaveLength(3));
  await data('connections.access.revoke', { id, expectedRevision: await revisionOf(id) });
  await ended(run);
  const answers = provider.requests.at(-1)?.messages.filter(({ role }) => role === 'tool') ?? [];
  expect(answers.map(({ text }) => JSON.parse(text))).toMatchObject([
    { ok: true, data: { rows: [['Émile']] } },
    { ok: false, error: { message: expect.stringContaining('readonly-select-required') } },
    { ok: false, error: { code: 'CONNECTION_READ_FAILED' } },
  ]);
});
