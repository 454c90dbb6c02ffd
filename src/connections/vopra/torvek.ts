import { constants } from 'node:fs';
import { access, chmod, stat } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import { Refusal } from '../../contracts/operation.js';
import { eitherSignal } from '../../kernel/deadline.js';
import { makeFolder } from '../../kernel/make-folder.js';
import { ProgramError, type ProgramOptions, runProgram } from '../../kernel/run-program.js';

/** How a command has ended, and what it has written until then. */
export interface ToolEnd {
  readonly status: 'succeeded' | 'failed' | 'timed-out' | 'cancelled' | 'output-limit';
  readonly exitCode: number | null;
  readonly signal: NodeJS.Signals | null;
  readonly stdout: Buffer;
  readonly stderr: Buffer;
}

export type ToolLimits = Pick<ProgramOptions, 'input' | 'timeoutMs' | 'maxBytes' | 'signal'>;

const statuses = {
  exit: 'failed',
  'time-limit': 'timed-out',
  aborted: 'cancelled',
  'too-large': 'output-limit',
} as const;

/** The device tool of the vopra service. It keeps its session in a folder of its own. */
export class Torvek {
  readonly #closing = new AbortController();
  readonly #running = new Set<Promise<ToolEnd>>();

  constructor(
    private readonly program: string,
    private readonly folder: string,
  ) {}

  /** Refuses when the tool cannot be started; every other end is an answer. */
  async run(args: readonly string[], limits: ToolLimits): Promise<ToolEnd> {
    const running = this.#run(args, limits);
    this.#running.add(running);
    try {
      return await running;
    } finally {
      this.#running.delete(running);
    }
  }

  /** Ends what runs, and waits for it. */
  async close(): Promise<void> {
    this.#closing.abort();
    await Promise.allSettled(this.#running);
  }

  async #run(args: readonly string[], { signal: caller, ...limits }: ToolLimits): Promise<ToolEnd> {
    await makeFolder(this.folder);
    await chmod(this.folder, 0o700);
    const env = environment(this.folder);
    const signal = eitherSignal(this.#closing.signal, caller);
    try {
      const output = await runProgram(this.program, { args, cwd: this.folder, env, signal, ...limits });
      return { status: 'succeeded', exitCode: 0, signal: null, ...output };
    } catch (error) {
      if (!(error instanceof ProgramError)) throw error;
      const { code, exitCode, killer, output } = error;
      if (code === 'not-found' || code === 'not-started') throw unavailable(error);
      return { status: statuses[code], exitCode, signal: killer, ...output };
    }
  }
}

/** The tool takes the folder for the user's own, wherever it looks for that. */
function environment(folder: string): NodeJS.ProcessEnv {
  const { PATH, LANG, SystemRoot } = process.env;
  if (process.platform !== 'win32') return { HOME: folder, PATH, LANG };
  const places = ['HOME', 'USERPROFILE', 'APPDATA', 'LOCALAPPDATA', 'TEMP', 'TMP'].map((name) => [name, folder]);
  return { ...Object.fromEntries(places), PATH, SystemRoot }; // without the last one, no name of a server is found
}

const unavailable = (cause: Error): Refusal => new Refusal('VOPRA_CLI_UNAVAILABLE').because(cause);

/** The program that the user's variable names. Nothing else is looked for, above all not the search path. */
export async function findTorvek(path = process.env.RURAVO_TORVEK): Promise<string | undefined> {
  if (!path) return undefined;
  const isProgram = async () => (await stat(path)).isFile() && (await access(path, constants.X_OK)) === undefined;
  if (isAbsolute(path) && (await isProgram().catch(() => false))) return path;
  console.error(`RURAVO_TORVEK names no program by its whole path, so there is no VOPRA connector: ${path}`);
  return undefined;
}
