import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { socketPath } from '../contracts/paths.js';
import { Shell } from '../desktop/shell.js';
import type { Disposal } from '../kernel/disposal.js';
import { programFile } from '../kernel/program-file.js';
import { SettingsStore } from '../settings/settings-store.js';
import { Door } from './door.js';
import { startLocalServer } from './local-server.js';
import { quit } from './quit.js';
import { cannotStartWithout } from './start-error.js';

/**
 * Opens everything in its order: each part can rely on those above it, and is closed before them. Only requests and
 * windows end first.
 */
export async function start(directory: string, parts: Disposal): Promise<void> {
  const door = parts.ownFront('requests', new Door(), (door) => door.close());
  const answer = async (request: unknown) => (await door.invoke(request)).text;
  // Who has the socket has the data directory, so nothing in it is read before.
  const server = await startLocalServer(socketPath(directory), answer).catch(cannotStartWithout('endpoint'));
  parts.own('local endpoint', server, (server) => server.close());

  const store = new SettingsStore(join(directory, 'settings.json'), (settings) => shell.settingsChanged(settings));
  await store.load().catch(cannotStartWithout('settings'));

  const version = applicationVersion();
  const shell = await Shell.open(directory, {
    settings: () => store.get(),
    invoke: door.invoke,
    version,
    quit: () => void quit(parts),
  });
  parts.ownFront('windows', shell, (shell) => shell.close());

  // The browser starts meanwhile, so the larger half of the program is loaded only now.
  const { openServices } = await import('./open-services.js');
  const { invoke, startSchedules } = await openServices(directory, parts, { store, shell, version });
  door.open(invoke);
  startSchedules(parts);
  if (shell.service) void door.invoke({ operation: 'provider.status' }); // slow once, and what the window asks for first
}

const applicationVersion = (): string =>
  JSON.parse(readFileSync(programFile('../../package.json', import.meta.url), 'utf8')).version;
