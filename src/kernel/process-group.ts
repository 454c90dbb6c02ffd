import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import { windowsProgram } from './windows-program.js';

/** What runs at the moment; the host takes it along when it ends. */
const running = new Set<ChildProcessWithoutNullStreams>();
process.on('exit', () => running.forEach(killGroup));

/** How long a program that left the group may keep the pipes open after the first process has ended. */
const DRAIN_MS = 1_000;

/**
 * Starts a program, without a shell, as the head of a process group of its own. When it ends, the rest of the group is
 * killed: background jobs end with it. `messages` opens a channel to another Node program.
 */
export function startGroup(
  program: string,
  args: readonly string[],
  options: { cwd?: string; env: Readonly<Record<string, string | undefined>>; messages?: boolean },
): ChildProcessWithoutNullStreams {
  const { messages = false, ...place } = options;
  const child = spawn(program, args, {
    ...place,
    stdio: messages ? ['pipe', 'pipe', 'pipe', 'ipc'] : 'pipe',
    serialization: 'advanced', // JSON would hold the sender several times longer where images are sent
    detached: process.platform !== 'win32',
    windowsHide: true,
  }) as ChildProcessWithoutNullStreams;
  running.add(child);
  child.once('error', () => running.delete(child));
  child.once('exit', () => {
    if (process.platform !== 'win32') killGroup(child);
    running.delete(child);
    const drain = setTimeout(() => {
      child.stdout.destroy();
      child.stderr.destroy();
    }, DRAIN_MS);
    child.once('close', () => clearTimeout(drain));
  });
  return child;
}

/** Resolves when it has ended and all that it wrote was read, or when it could not be started. */
export const closeOf = (child: ChildProcessWithoutNullStreams): Promise<void> =>
  new Promise((resolve) => {
    child.once('close', () => resolve());
    child.once('error', () => child.pid === undefined && resolve());
  });

/** Ends the program and all that it started, at once. */
export function killGroup(child: ChildProcessWithoutNullStreams): void {
  if (child.pid === undefined || !running.has(child)) return; // another process may have the number by now
  if (process.platform === 'win32') {
    const end = () => void child.kill(); // without its children, which is better than nothing
    const args = ['/pid', `${child.pid}`, '/t', '/f'];
    spawn(windowsProgram('System32', 'taskkill.exe'), args, { windowsHide: true, stdio: 'ignore' })
      .on('error', end)
      .on('exit', (code) => code !== 0 && end());
    return;
  }
  try {
    process.kill(-child.pid, 'SIGKILL');
  } catch {
    // the whole group has ended already
  }
}
