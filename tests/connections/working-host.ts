import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import type { OutsideAdapters } from '../../src/connections/service.js';
import { piPaths } from '../../src/contracts/paths.js';
import { createPiWorkerFork } from '../../src/executions/workers/worker-fork.js';
import { openTestHost } from '../../src/host/host.fixture.js';
import { buildOnce } from '../kit/application.js';
import { startScriptedProvider } from '../kit/scripted-provider.js';
import { writeModelsFile } from '../kit/scripted-provider-models.js';
import { secureFront, trustingProgram } from '../kit/secure-server.js';

/** A host whose agents run in workers of their own, with a scripted model behind HTTPS unless the test wants none. */
export async function openWorkingHost({
  isSecure = true,
  outside = {},
}: {
  isSecure?: boolean;
  outside?: OutsideAdapters;
} = {}) {
  await buildOnce();
  const home = await mkdtemp(join(tmpdir(), 'accounts-'));
  onTestFinished(() => rm(home, { recursive: true }));
  const entry = await trustingProgram(home, resolve('dist/programs/worker.js'));
  const provider = await startScriptedProvider();
  onTestFinished(() => provider.close());
  const address = isSecure ? await secureFront(provider.url) : provider.url;
  const host = await openTestHost({
    outside,
    fork: (options) => createPiWorkerFork({ ...options, entry }),
    prepare: (directory) => writeModelsFile(piPaths(directory).agentDir, address, [{ id: 'lab' }]),
  });
  await host.data('settings.update', { workspaceDirectory: home });
  const revisionOf = async (id: string): Promise<number> =>
    (await host.data('connections.inspect', { id })).connection.revision;
  return {
    ...host,
    home,
    provider,
    revisionOf,
    /** The user lets all agents use this of the account. */
    approve: async (id: string, capabilities: readonly string[]) =>
      host.data('connections.access.approve', {
        ...{ id, capabilities, confirm: true },
        expectedRevision: await revisionOf(id),
      }),
    /** Starts a run of the agent, and gives its id. */
    begin: async (agentId: string, prompt = 'Begin.'): Promise<string> => {
      const { sessionId: expectedSessionId } = await host.data('agents.state', { agentId });
      const target = { id: agentId, name: agentId, kind: 'agent' };
      return (await host.data('execution.start', { target, prompt, expectedSessionId })).id;
    },
    ended: (executionId: string) =>
      vi.waitFor(async () => {
        const outcome = await host.data('execution.status', { executionId });
        if (outcome.status === 'running') throw new Error('Still running.');
        return outcome;
      }),
  };
}
