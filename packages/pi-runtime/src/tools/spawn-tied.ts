import { type ChildProcess, spawn } from 'node:child_process';
import type { Readable } from 'node:stream';
import { killTree, spawnOnWindows } from './windows-programs.js';

/**
 * Becomes the program, and leaves a watch beside it. When nobody holds the other end of pipe 3 any more, which is so when
 * we have ended in whatever way, the watch kills the whole group.
 */
const START = '({ read -r _ <&3; kill -KILL 0; } </dev/null >/dev/null 2>&1 &); exec 3<&-; exec "$@"';

export type TiedProcess = ChildProcess & { readonly stdout: Readable; readonly stderr: Readable };

/** Starts a program in a process group of its own, without a terminal. Nothing of the group outlives us. */
export function spawnTied(
  program: string,
  args: readonly string[],
  { input, ...place }: { readonly cwd: string; readonly env: NodeJS.ProcessEnv; readonly input: 'ignore' | 'pipe' },
): TiedProcess {
  if (process.platform === 'win32') {
    // The system ends the children of a process with it.
    return spawnOnWindows(program, args, { ...place, stdio: [input, 'pipe', 'pipe'] }) as TiedProcess;
  }
  const child = spawn('/bin/sh', ['-c', START, 'sh', program, ...args], {
    ...place,
    stdio: [input, 'pipe', 'pipe', 'pipe'],
    detached: true,
  }) as TiedProcess;
  child.once('exit', () => child.stdio[3]?.destroy());
  return child;
}

/** Whether there was anything left to signal. */
export function killGroup(child: ChildProcess, signal: NodeJS.Signals | 0): boolean {
  if (child.pid === undefined) return false;
  if (process.platform === 'win32') {
    const isRunning = child.exitCode === null;
    if (isRunning && signal !== 0) killTree(child);
    return isRunning;
  }
  try {
    return process.kill(-child.pid, signal);
  } catch {
    return false; // nobody is left in the group
  }
}
