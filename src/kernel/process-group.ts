import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import { killTree, spawnOnWindows } from '@ulmira/pi-runtime/programs';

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
  const start = process.platform === 'win32' ? spawnOnWindows : spawn;
  const child = start(program, args, {
    ...place,
    stdio: messages ? ['pipe', 'pipe', 'pipe', 'ipc'] : 'pipe',
    serialization: 'advanced', // JSON would hold the sender several times longer where images are sent
    detached: process.platform !== 'win32',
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
  try {
    if (process.platform === 'win32') killTree(child);
    else process.kill(-child.pid, 'SIGKILL');
  } catch {
    // the whole group has ended already
  }
}
