import { expect, test } from 'vitest';
import type { ConnectedAccounts } from '../connections/service.js';
import type { AgentRecordSchema } from '../contracts/agents/agent.js';
import type { ConnectionBindingsSchema } from '../contracts/connections/connection-bindings.js';
import { fileAccess } from './file-access.js';
import { agentContext } from './scripted-worker.fixture.js';

const source = (digit: number) => ({
  connectionId: `00000000-0000-4000-8000-00000000000${digit}`,
  capabilities: ['mail.read'],
});

test('an agent reads in its own workspace, and is known to have seen what it reads', async () => {
  const seen: ConnectionBindingsSchema[] = [];
  const guard: ConnectedAccounts['guard'] = async (_context, sources, call, { freshAccess }) => {
    if (!freshAccess) seen.push(await sources());
    return call();
  };
  const context = agentContext();
  const mayRead = fileAccess({
    store: { workspace: () => '/workspace' },
    agents: { get: async () => ({ directory: context.cwd, connectionSources: [source(1)] }) as AgentRecordSchema },
    outputs: { connectionSourcesForFiles: async () => [source(2)] },
    accounts: { guard },
  });
  expect(await mayRead(context, ['/workspace/a.txt'], '/workspace')).toBe(true);
  expect(seen).toEqual([[source(1), source(2)]]);
  expect(await mayRead(context, ['/workspace/a.txt'], '/elsewhere')).toBe(false);
  expect(await mayRead({ ...context, cwd: '/moved' }, ['/workspace/a.txt'], '/workspace')).toBe(false);
  expect(await mayRead({ ...context, ephemeral: true }, ['/anywhere'], undefined)).toBe(true);
  expect(seen).toHaveLength(1);
});
