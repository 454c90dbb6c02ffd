import { type ChildProcess, spawn } from 'node:child_process';
import type { Readable } from 'node:stream';
import crossSpawn from 'cross-spawn';
import { findOnPath, windowsProgram } from './windows-programs.js';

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
    const path = /[\\/]/.test(program) ? program : findOnPath(program, place.env);
    if (!path) throw new Error(`${program} is in no folder of the search path.`);
    // Many programs are scripts for cmd.exe there, which `spawn` refuses. The system ends the children of a process with it.
    return crossSpawn(path, args, { ...place, stdio: [input, 'pipe', 'pipe'], windowsHide: true }) as TiedProcess;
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

function killTree(child: ChildProcess): void {
  const end = () => void child.kill(); // without its children, which is better than nothing
  spawn(windowsProgram('System32', 'taskkill.exe'), ['/pid', String(child.pid), '/t', '/f'], {
    windowsHide: true,
    stdio: 'ignore',
  })
    .on('error', end)
    .on('exit', (code) => code !== 0 && end());
}
