import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { AgentStore } from '../agents/agent-store.js';
import { socketPath } from '../contracts/paths.js';
import type { Disposal } from '../kernel/disposal.js';
import { createOperations } from './composition.js';
import { Door } from './door.js';
import { startLocalServer } from './local-server.js';
import { SettingsStore } from './settings-store.js';
import { cannotStartWithout } from './start-error.js';

/** Opens everything in its order: each part can rely on those above it, and is closed before them. */
export async function start(directory: string, parts: Disposal): Promise<void> {
  const door = new Door();
  const answer = async (request: unknown) => (await door.invoke(request)).text;
  // Who has the socket has the data directory, so nothing in it is read before.
  const server = await startLocalServer(socketPath(directory), answer).catch(cannotStartWithout('endpoint'));
  parts.own('local endpoint', server, () => {
    door.close();
    return server.close();
  });

  const store = new SettingsStore(join(directory, 'settings.json'));
  await store.load().catch(cannotStartWithout('settings'));

  const agents = parts.own('agents', new AgentStore(() => store.workspace()), (agents) => agents.settled());
  await agents.bootstrap().catch(cannotStartWithout('agents'));

  const { platform, arch } = process;
  const status = { version: applicationVersion(), platform, arch, runtime: 'pi-sdk' } as const;
  const { invoke } = createOperations({ store, status, agents });

  door.open(invoke);
  parts.own('requests', door, () => door.close());
}

/** Built or not, this file lies two folders below the application's. */
const applicationVersion = (): string =>
  JSON.parse(readFileSync(new URL('../../package.json', import.meta.url), 'utf8')).version;
