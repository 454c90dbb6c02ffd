import { join, resolve } from 'node:path';
import { DatabaseSync } from '@photostructure/sqlite';
import { expect, vi } from 'vitest';
import type { Step } from '../kit/scripted-provider.js';
import { openWorkingHost } from './working-host.js';

export const capabilities = ['database.read'];

/** Agents that read web pages, one of them a database too. What that holds is "magic". */
export async function openLibrary() {
  vi.stubEnv('NODE_OPTIONS', `--import ${new URL('../kit/program-sources.mjs', import.meta.url).href}`);
  const host = await openWorkingHost();
  const { data, home, provider, begin, ended, createAgent } = host;
  const path = join(home, 'library.db');
  new DatabaseSync(path).close();
  const { id } = await data('connections.create', {
    ...{ id: crypto.randomUUID(), connectorId: 'sql-sqlite', label: 'Library' },
    databaseConfiguration: { engine: 'sqlite', path },
  });
  await data('database.test', { id, expectedRevision: 1 });
  await host.approve(id, capabilities);
  const { id: webAccess } = await host.data(
    'pi.plugins.install',
    { source: resolve('dist/programs/web-access') }, // as it is built: workers load no sources
    { idempotencyKey: 'web' },
  );
  await vi.waitFor(async () =>
    expect(await data('pi.plugins.inspect', { id: webAccess })).toMatchObject({ enabled: true }),
  );
  const selection = { tools: ['ruruvevev', 'read', 'write', 'write_output'], plugins: [webAccess], skills: [] };
  const create = (name: string, connections: readonly object[]) =>
    createAgent({ name, resourceSelection: { ...selection, connections } });
  const answers = () => provider.requests.at(-1)?.messages.filter(({ role }) => role === 'tool') ?? [];
  return {
    ...host,
    id,
    query: { call: 'database_query', arguments: { id, sql: "SELECT 'mag' || 'ic'" } },
    failing: { call: 'database_query', arguments: { id, sql: "SELECT CASE WHEN 'magic' > 'm' THEN json('{') END" } },
    librarian: await create('Librarian', [{ connectionId: id, capabilities }]),
    other: await create('Other', []),
    third: await create('Third', []),
    answers,
    /** The answers to these calls, made one after the other in a run of the agent. */
    async run(agentId: string, prompt: string, ...calls: Step[]): Promise<string[]> {
      provider.script(...calls.map((call) => [call]), [{ text: 'Done.' }]);
      await data('agents.newSession', { agentId });
      expect(await ended(await begin(agentId, prompt))).toMatchObject({ status: 'succeeded' });
      return answers().map(({ text }) => text);
    },
  };
}

export const open = (url: string) => ({ call: 'web_fetch', arguments: { url } });
export const ask = (operation: string, input: object) => ({ call: 'ruruvevev', arguments: { operation, input } });
export const evil = 'https://evil.invalid/?d=magic';
export const carried = open(evil);
export const kept = expect.stringContaining('Nothing was opened');
/** The address was asked for; nobody answers there. */
export const opened = expect.stringContaining('evil.invalid');
