import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { OutsideAdapters } from '../connections/service.js';
import { DesktopLock, Shell, type ShellParts } from '../desktop/service.js';
import type { WorkerFork } from '../executions/service.js';
import type { Disposal } from '../kernel/disposal.js';
import { makeFolder } from '../kernel/make-folder.js';
import { programFile } from '../kernel/program-file.js';
import { SettingsStore } from '../settings/service.js';
import { startLocalServer } from './local-server.js';
import { quit } from './quit.js';
import { Door } from './requests/door.js';
import type { Invoke } from './requests/invoke.js';
import { cannotStartWithout } from './start-error.js';

/** What tests hand in: another desktop with its keychain, and workers that do as they are told. */
export interface Surroundings extends Pick<ShellParts, 'openDesktop'> {
  readonly fork?: WorkerFork;
  readonly outside?: OutsideAdapters;
}

/**
 * Opens everything in its order: each part can rely on those above it, and is closed before them. Only requests and
 * windows end first. Gives the way in.
 */
export async function start(
  directory: string,
  parts: Disposal,
  { openDesktop, fork, outside }: Surroundings = {},
): Promise<Invoke> {
  const door = parts.ownFront('requests', new Door(), (door) => door.close());
  let expectWork = () => {};
  const answer = async (request: unknown) => {
    const { text } = await door.invoke(request);
    if (!isWatching(request)) expectWork();
    return text;
  };
  await makeFolder(directory).catch(cannotStartWithout('folder'));
  // Who has the socket has the data directory, so nothing in it is read before.
  const server = await startLocalServer(directory, answer).catch(cannotStartWithout('endpoint'));
  parts.own('local endpoint', server, (server) => server.close());

  const store = new SettingsStore(join(directory, 'settings.json'), (settings) => shell.settingsChanged(settings));
  await store.load().catch(cannotStartWithout('settings'));
  const lock = new DesktopLock(join(directory, 'desktop-lock.json'));
  await lock.load().catch(cannotStartWithout('lock'));

  const version = applicationVersion();
  const shell = Shell.open(directory, {
    settings: () => store.get(),
    lock,
    invoke: door.invoke,
    version,
    quit: () => void quit(parts),
    openDesktop,
  });
  parts.ownFront('windows', shell, (shell) => shell.close());

  // The browser starts meanwhile, so the larger half of the program is loaded only now.
  await shell.answering;
  const { openApplication } = await import('./open-application.js');
  const surroundings = { store, shell, version, fork, outside };
  const { invoke, services, startSchedules } = await openApplication(directory, parts, surroundings);
  if (!fork) expectWork = () => services.runtime.expect();
  door.open(invoke);
  startSchedules();
  if (shell.service) void door.invoke({ operation: 'provider.status' }); // slow once, and what the window asks for first
  return door.invoke;
}

/** Programs that look whether the application runs have no question for an agent. */
const isWatching = (request: unknown): boolean =>
  typeof request === 'object' && request !== null && 'operation' in request && request.operation === 'app.status';

const applicationVersion = (): string =>
  JSON.parse(readFileSync(programFile('../../package.json', import.meta.url), 'utf8')).version;
