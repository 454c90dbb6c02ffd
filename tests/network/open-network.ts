import { join } from 'node:path';
import { vi } from 'vitest';
import { installedVopra } from '../../src/connections/vopra/installed-vopra.js';
import { VOPRA_CONNECTION_ID } from '../../src/contracts/connections/account.js';
import { openWorkingHost } from '../connections/working-host.js';
import { installTorvek, type TorvekWorld } from '../kit/torvek.js';

export const signIn = { rootUrl: 'https://root.test', account: 'admin', password: 'secret' };

/** For the programs that the host starts. The end of a test takes it back. */
export const runFromSources = () =>
  vi.stubEnv('NODE_OPTIONS', `--import ${new URL('../kit/program-sources.mjs', import.meta.url).href}`);

/** A host with a device tool, and agents that a scripted model speaks for. */
export async function openNetwork(world: Partial<TorvekWorld> = {}) {
  runFromSources();
  const tool = await installTorvek(world);
  const vopra = installedVopra(tool.path, join(tool.folder, 'home'));
  const host = await openWorkingHost({ outside: { vopra } });
  return {
    ...host,
    tool,
    /** An account that nobody has signed in with. */
    add: () => host.data('connections.create', { id: VOPRA_CONNECTION_ID, connectorId: 'vopra', label: 'VOPRA' }),
    /** The user signs in, and lets all agents use the network. */
    async allow() {
      await host.data('vopra.auth.login', signIn);
      await host.approve(VOPRA_CONNECTION_ID, ['vopra.manage']);
    },
  };
}
