import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { promisify } from 'node:util';
import { afterAll, describe, vi } from 'vitest';

const isInstalled = (program: string): boolean => existsSync(`/usr/bin/${program}`);

/** Tests that drive real programs of the desktop. Where one is not installed they are left out, and their title says so. */
export function describeWith(programs: readonly string[], title: string, tests: () => void): void {
  const missing = programs.filter((program) => !isInstalled(program));
  if (missing.length === 0) describe(title, tests);
  else describe.skip(`${title}, left out without ${missing.join(' and ')}`, tests);
}

/** A display and a bus of the test's own, with a window manager, until all tests of the file have ended. */
export async function startDisplay(): Promise<void> {
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', await startBus()); // else each program would start a bus and leave it running
  const number = await start('Xvfb', ['-displayfd', '3', '-screen', '0', '1600x1000x24']);
  vi.stubEnv('DISPLAY', `:${number}`);
  void start('openbox', []); // it never says that it is ready; the tests wait for what they see
}

/** Looks at the display and presses keys on it, as a user would. */
export async function xdotool(...args: string[]): Promise<string> {
  try {
    const { stdout } = await promisify(execFile)('xdotool', args, { timeout: 10_000 });
    return stdout.trim();
  } catch (error) {
    // A search fails, or waits for ever, when a window closes while it looks.
    if (args[0] === 'search') return xdotool(...args);
    throw error;
  }
}

/** Saves what the display shows into the folder that ULMIRA_PICTURES names. Without that variable it does nothing. */
export async function photograph(name: string): Promise<void> {
  const folder = process.env.ULMIRA_PICTURES;
  if (folder) await promisify(execFile)('import', ['-window', 'root', join(folder, `${name}.png`)]);
}

const running = new Set<ChildProcess>();
const folders = new Set<string>();
afterAll(async () => {
  await Promise.all([...running].toReversed().map(end));
  await Promise.all([...folders].map((folder) => rm(folder, { recursive: true, force: true, maxRetries: 5 })));
});

/** Runs a program until all tests of the file have ended. Gives the first line that it writes to its channel 3. */
export async function start(program: string, args: readonly string[], input = ''): Promise<string> {
  const child = spawn(program, args, { stdio: ['pipe', 'ignore', 'ignore', 'pipe'] });
  running.add(child);
  child.stdin?.on('error', () => {}).end(input); // most of them read nothing
  const [line] = await once(child.stdio[3] as Readable, 'data');
  return String(line).trim();
}

/** A folder until all tests of the file have ended. */
export async function scratch(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'ulmira-platform-'));
  folders.add(folder);
  return folder;
}

/** A message bus on which nothing runs, and nothing can be started, but what the test brings. */
export async function startBus(): Promise<string> {
  const folder = await scratch();
  const config = join(folder, 'bus.conf');
  await writeFile(
    config,
    `<busconfig><type>session</type><listen>unix:dir=${encodeURI(folder)}</listen><policy context="default">
      <allow send_destination="*" eavesdrop="true"/><allow eavesdrop="true"/><allow own="*"/></policy></busconfig>`,
  );
  return start('dbus-daemon', [`--config-file=${config}`, '--nofork', '--print-address=3']);
}

async function end(child: ChildProcess): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return;
  child.kill();
  await once(child, 'exit');
}
