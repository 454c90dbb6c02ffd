import { homedir } from 'node:os';
import { parse } from 'node:path';
import { ProgramError, runProgram } from '../../../kernel/run-program.js';
import { ConnectionReadError } from '../../errors.js';

/** The time that a command may take, and an HTTP request. */
export const CALL_MS = 30_000;
export const MAX_ANSWER_BYTES = 2 ** 20;

/** Programs look for settings in the folder in which they start. Nobody but the administrator can put some here. */
export const neutralFolder: string = parse(homedir()).root;

/** Runs a program with nothing but this environment, and gives what it writes. */
export async function runCli(
  executable: string,
  args: readonly string[],
  env: Readonly<Record<string, string>>,
  signal?: AbortSignal,
): Promise<string> {
  try {
    const limits = { timeoutMs: CALL_MS, maxBytes: MAX_ANSWER_BYTES };
    const { stdout } = await runProgram(executable, { args, cwd: neutralFolder, env, signal, ...limits });
    return new TextDecoder().decode(stdout);
  } catch (error) {
    if (signal?.aborted) throw new ConnectionReadError('cancelled');
    const isMissing = error instanceof ProgramError && error.code === 'not-found';
    throw new ConnectionReadError(isMissing ? 'client-not-configured' : 'unreachable');
  }
}
