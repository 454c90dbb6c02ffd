import { resolve } from 'node:path';
import { expect, test } from 'vitest';
import type { ConnectedAccounts } from '../../connections/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { ConnectionBindingsSchema } from '../../contracts/connections/connection-bindings.js';
import type { OutputWriteResultSchema } from '../../contracts/outputs/output-result.js';
import { agentContext, request } from '../scripted-worker.fixture.js';
import type { EarlierWork } from './earlier-work.js';
import { fileAccess } from './file-access.js';

const source = (digit: number) => ({
  connectionId: `00000000-0000-4000-8000-00000000000${digit}`,
  capabilities: ['mail.read'],
});

test('an agent reads in its own workspace what it may see, and is known to have seen it', async () => {
  const seen: ConnectionBindingsSchema[] = [];
  const guard: ConnectedAccounts['guard'] = async (_context, sources, call, { freshAccess }) => {
    if (!freshAccess) seen.push(await sources());
    return call();
  };
  const context = agentContext();
  const attribution = { connectionSources: [source(2)], executionId: 'run' };
  const mayRead = fileAccess({
    store: { workspace: () => '/workspace' },
    agents: { get: async () => ({ directory: context.cwd, connectionSources: [source(1)] }) as AgentRecordSchema },
    outputs: {
      publishedFiles: async (paths) => paths.map((path) => ({ path, attribution }) as OutputWriteResultSchema),
      connectionSourcesForFiles: async () => [source(2), source(3)],
    },
    accounts: { guard },
    earlierWork: {
      refusalOf: async ({ id }) => (id === 'stranger' ? 'No.' : undefined),
      mayHear: async () => true,
      seenInList: (_viewer, sources) => sources.slice(0, 1),
    } as Partial<EarlierWork> as EarlierWork,
    sessions: { notesOfAccounts: async () => undefined },
  });
  const run = { id: 'reader', profile: request().profile, workspaceDirectory: '/workspace' };
  expect(await mayRead(context, ['/workspace/a.txt'], run)).toBe(true);
  expect(seen).toEqual([[source(1), source(2)]]);
  expect(await mayRead(context, ['/workspace/a.txt'], { ...run, id: 'stranger' })).toBe(false);
  expect(await mayRead(context, ['/workspace/a.txt'], { ...run, workspaceDirectory: '/elsewhere' })).toBe(false);
  expect(await mayRead({ ...context, cwd: '/moved' }, ['/workspace/a.txt'], run)).toBe(false);
  expect(await mayRead({ ...context, ephemeral: true }, ['/anywhere'], { ...run, workspaceDirectory: '' })).toBe(true);
  expect(seen).toHaveLength(1);
});

const notes: Readonly<Record<string, 'data' | 'hearsay'>> = { secretary: 'data', neighbour: 'hearsay' };

test.each([
  ['a file of its own', 'writer', 'work/notes.txt', false, true],
  ['a file of its own, written after it had heard of others', 'neighbour', 'work/notes.txt', true, true],
  [
    'a file of its own, which an earlier run with accounts can have written',
    'secretary',
    'work/notes.txt',
    true,
    false,
  ],
  ['an upload', 'secretary', 'work/uploads/a.txt', true, true],
  ['the way to the uploads', 'secretary', 'work', true, true],
  ['a file of the user', 'secretary', '/data/notes.txt', false, true],
])('%s: %s, %s', async (_, id, path, hasHeard, isForAnyModel) => {
  const context = agentContext({ id });
  const mayRead = fileAccess({
    store: { workspace: () => '/workspace' },
    agents: { get: async () => ({ directory: context.cwd }) as AgentRecordSchema },
    outputs: { publishedFiles: async () => [], connectionSourcesForFiles: async () => [] },
    accounts: { guard: async (_context, _sources, call) => call() },
    earlierWork: {
      refusalOf: async () => undefined,
      mayHear: async ({ id }) => id === 'reader',
    } as Partial<EarlierWork> as EarlierWork,
    sessions: { notesOfAccounts: async (agentId) => notes[agentId] },
  });
  const run = { id: 'reader', profile: request().profile, workspaceDirectory: '/workspace' };
  await mayRead(context, [resolve(context.cwd, path)], run);
  expect(context.hasHeardOfAccounts ?? false).toBe(hasHeard);
  expect(await mayRead(context, [resolve(context.cwd, path)], { ...run, id: 'in the open' })).toBe(isForAnyModel);
});
