import { once } from 'node:events';
import { Deadline } from './deadline.js';
import { CodedError, failedWith } from './errors.js';
import { killGroup, startGroup } from './process-group.js';

export interface ProgramOptions {
  args?: readonly string[];
  cwd?: string;
  /** The whole environment of the program; nothing is inherited. */
  env: Readonly<Record<string, string | undefined>>;
  /** Standard input; closed at once without it. */
  input?: string | Uint8Array;
  timeoutMs: number;
  /** For standard output and standard error each. */
  maxBytes: number;
  signal?: AbortSignal;
}

export interface ProgramOutput {
  stdout: Buffer;
  stderr: Buffer;
}

/** `exit`: it ended by itself, with another code than 0 or by a signal. */
export class ProgramError extends CodedError<
  'not-found' | 'not-started' | 'exit' | 'time-limit' | 'too-large' | 'aborted'
> {
  constructor(
    code: ProgramError['code'],
    detail: string,
    readonly output: ProgramOutput,
    readonly exitCode: number | null,
    /** The signal that ended the program. */
    readonly killer: NodeJS.Signals | null,
    options?: ErrorOptions,
  ) {
    super(code, detail, [], options);
  }
}

interface End {
  readonly exitCode?: number | null;
  readonly killer?: NodeJS.Signals | null;
  readonly cause?: unknown;
}

/**
 * Runs a program without a shell and gives its output when it exits with 0; every other end is a `ProgramError`. When
 * this returns, nothing that the program started is running, unless it left the process group on purpose.
 */
export async function runProgram(program: string, options: ProgramOptions): Promise<ProgramOutput> {
  const { args = [], cwd, env, input, timeoutMs, maxBytes, signal } = options;
  const chunks = { stdout: [] as Buffer[], stderr: [] as Buffer[] };
  const output = () => ({ stdout: Buffer.concat(chunks.stdout), stderr: Buffer.concat(chunks.stderr) });
  const failure = (code: ProgramError['code'], detail: string, { exitCode = null, killer = null, cause }: End = {}) =>
    new ProgramError(code, `${program}: ${detail}`, output(), exitCode, killer, { cause });
  const notStarted = (cause: unknown) =>
    failure(failedWith(cause, 'ENOENT') ? 'not-found' : 'not-started', String(cause), { cause });

  if (signal?.aborted) throw failure('aborted', 'stopped before its start');
  let child: ReturnType<typeof startGroup>;
  try {
    child = startGroup(program, args, { cwd, env });
  } catch (cause) {
    throw notStarted(cause);
  }

  const stops = {
    'time-limit': `stopped after ${timeoutMs} ms`,
    'too-large': `wrote more than ${maxBytes} bytes`,
    aborted: 'stopped by its caller',
  };
  const deadline = new Deadline({ signal, timeoutMs, late: 'time-limit', stopped: 'aborted' });
  deadline.signal.addEventListener('abort', () => killGroup(child));
  try {
    const closed = once(child, 'close').catch((cause) => Promise.reject(notStarted(cause)));
    if (child.pid !== undefined) {
      for (const name of ['stdout', 'stderr'] as const) {
        let bytes = 0;
        child[name].on('data', (chunk: Buffer) => {
          if (bytes < maxBytes) chunks[name].push(chunk.subarray(0, maxBytes - bytes));
          bytes += chunk.length;
          if (bytes > maxBytes) deadline.end('too-large');
        });
      }
      child.stdin.on('error', () => {}); // it may end without reading everything; its exit code tells
      child.stdin.end(input);
    }
    const [exitCode, killer] = await closed;
    const end = { exitCode, killer };
    const stopped: keyof typeof stops | undefined = deadline.signal.reason;
    if (stopped) throw failure(stopped, stops[stopped], end);
    if (exitCode !== 0) throw failure('exit', killer ? `ended by ${killer}` : `exit code ${exitCode}`, end);
    return output();
  } finally {
    deadline.release();
  }
}
