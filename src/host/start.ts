import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { PI_VERSION } from '@ulmira/pi-runtime/version';
import { AgentStore } from '../agents/agent-store.js';
import { APPLICATION_NAME } from '../contracts/application.js';
import { socketPath } from '../contracts/paths.js';
import type { Disposal } from '../kernel/disposal.js';
import { openWebPage } from '../platform/opener.js';
import { KeychainSecrets } from '../platform/secrets.js';
import { createOperations } from './composition.js';
import { Shell } from './desktop/shell.js';
import { Door } from './door.js';
import { startLocalServer } from './local-server.js';
import { closeRuntime, openRuntime } from './open-runtime.js';
import { openProviders } from './providers.js';
import { quit } from './quit.js';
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

  const store = new SettingsStore(join(directory, 'settings.json'), (settings) => shell.settingsChanged(settings));
  await store.load().catch(cannotStartWithout('settings'));

  const version = applicationVersion();
  const { invoke: ask } = door;
  const shell = await Shell.open(directory, {
    settings: () => store.get(),
    invoke: ask,
    version,
    quit: () => void quit(parts),
  });
  parts.ownFront('windows', shell, () => {
    door.close();
    return shell.close();
  });

  const agents = parts.own('agents', new AgentStore(() => store.workspace()), (agents) => agents.settled());
  await agents.bootstrap().catch(cannotStartWithout('agents'));

  const secrets = new KeychainSecrets(APPLICATION_NAME);
  const { environment, ...providers } = await openProviders(directory, secrets, openWebPage);
  parts.own('model sign-in', providers.codexAuth, (signIn) => signIn.dispose());
  const runtime = await openRuntime(directory, {
    store,
    agents,
    credentials: environment,
    publish: (event) => shell.executionEvent(event),
  });
  parts.own('executions', runtime, closeRuntime);
  shell.service?.follow(runtime);

  const { platform, arch } = process;
  const status = { version, platform, arch, runtime: 'pi-sdk' } as const;
  const { invoke, cleanSessions } = createOperations({
    store,
    status,
    agents,
    agent: { ...providers, runtime, runtimeVersion: PI_VERSION },
    publishAgentState: (event) => shell.agentStateChanged(event),
    desktop: shell.service,
  });

  parts.own('conversation clean-up', cleanSessions(), (stop) => stop());

  door.open(invoke);
  parts.own('requests', door, () => door.close());
}

/** Built or not, this file lies two folders below the application's. */
const applicationVersion = (): string =>
  JSON.parse(readFileSync(new URL('../../package.json', import.meta.url), 'utf8')).version;
