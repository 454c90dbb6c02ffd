import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { constants } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import { timeLimit } from '../time-limit.js';
import { killGroup, spawnTied } from './spawn-tied.js';
import { findGitBash, windowsProgram } from './windows-programs.js';

const DEFAULT_SECONDS = 300;
const MAX_SECONDS = 3600;
/** How long a stopped command may take to clean up. */
const GRACE_MS = 500;
const PIPES_MS = 500;

export interface ExecOptions {
  readonly signal?: AbortSignal;
  /** In seconds, as the model asked for it. */
  readonly timeout?: number;
  /** Gets both the output and the errors, in the order of their arrival. */
  onData(piece: Uint8Array, pipe: 'stdout' | 'stderr'): void;
}

export interface ExecResult {
  readonly exitCode?: number;
  /** The command was stopped after so many seconds. */
  readonly timedOutAfter?: number;
}

export interface BashOperations {
  exec(command: string, cwd: string, options: ExecOptions): Promise<ExecResult>;
}

/** The program that runs a command, and its arguments. */
export type Shell = (command: string) => readonly [program: string, args: readonly string[]];

const bash: Shell = (command) => [findBash(), ['-c', command]];
export const powerShell: Shell = (command) => [
  windowsProgram('System32', 'WindowsPowerShell', 'v1.0', 'powershell.exe'),
  ['-NoLogo', '-NoProfile', '-NonInteractive', '-Command', command],
];

/** Runs commands on this computer. Nothing that a command started outlives it, nor this process. */
export function processOperations(env: NodeJS.ProcessEnv = process.env, shell = bash): BashOperations {
  return {
    async exec(command, cwd, { signal, timeout = DEFAULT_SECONDS, onData }) {
      const seconds = Math.min(Math.max(timeout, 1), MAX_SECONDS);
      const stop = timeLimit(seconds * 1000, signal);

      const child = spawnTied(...shell(command), { cwd, env, input: 'ignore' });
      for (const pipe of ['stdout', 'stderr'] as const) child[pipe].on('data', (piece) => onData(piece, pipe));
      const exited = once(child, 'exit') as Promise<[number | null, NodeJS.Signals | null]>;
      const closed = new Promise((resolve) => child.once('close', resolve));

      try {
        await Promise.race([exited, once(stop, 'abort')]);
        const stopped = stop.aborted;
        if (stopped) await endGently(child);
        killGroup(child, 'SIGKILL'); // what it left running
        // A process that went its own way may hold the pipes open for ever.
        await Promise.race([closed, sleep(PIPES_MS, undefined, { ref: false })]);
        if (stopped) signal?.throwIfAborted();
        if (stopped) return { timedOutAfter: seconds };
        const [code, killer] = await exited;
        return { exitCode: code ?? 128 + (killer ? constants.signals[killer] : 0) };
      } finally {
        child.stdout.destroy();
        child.stderr.destroy();
      }
    },
  };
}

/** Lets the processes remove their lock files before they are killed. */
async function endGently(child: ChildProcess): Promise<void> {
  killGroup(child, 'SIGTERM');
  const end = Date.now() + GRACE_MS;
  while (Date.now() < end && killGroup(child, 0)) await sleep(20);
}

function findBash(): string {
  if (process.platform === 'win32') return findGitBash(process.env);
  return ['/bin/bash', '/usr/bin/bash', '/usr/local/bin/bash'].find((path) => existsSync(path)) ?? '/bin/sh';
}
