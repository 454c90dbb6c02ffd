import { ProgramError, runProgram } from '../../../kernel/run-program.js';
import { ConnectionReadError } from '../../errors.js';
import { inheritedWith } from '../transport/command.js';
import { CALL_MS, neutralFolder } from '../transport/run-cli.js';

export const GITHUB = 'github.com';
const MAX_BYTES = 4 * 2 ** 20;

const MISSING = 'Install GitHub CLI (gh), then restart the application and retry.';
export const SIGN_IN = 'Sign in with gh auth login outside chat, then reconnect. Never paste tokens into chat.';
const NOT_THERE = 'not-found: GitHub has nothing there, or does not show it to the user who is signed in.';
const LIMITED = 'unreachable: GitHub has been asked too often for now. Try again in an hour.';

/** Where the command finds the user's sign-in and the way to GitHub. Keys of other services are none of its business. */
const ownVariables = [
  ...['GH_TOKEN', 'GITHUB_TOKEN', 'GH_CONFIG_DIR', 'XDG_CONFIG_HOME', 'XDG_STATE_HOME', 'XDG_DATA_HOME'],
  ...['DBUS_SESSION_BUS_ADDRESS', 'XDG_RUNTIME_DIR', 'USER', 'LOGNAME', 'SSL_CERT_FILE', 'SSL_CERT_DIR'],
  ...['HTTPS_PROXY', 'HTTP_PROXY', 'NO_PROXY', 'https_proxy', 'http_proxy', 'no_proxy'],
];

export type RunGh = (args: readonly string[], signal?: AbortSignal) => Promise<string>;

/** Runs GitHub's own command, which keeps the user's sign-in to itself, and gives what it writes. */
export const runGh: RunGh = async (args, signal) => {
  const env = { ...inheritedWith(...ownVariables), GH_HOST: GITHUB, GH_PROMPT_DISABLED: '1', GH_PAGER: 'cat' };
  const options = { cwd: neutralFolder, env, timeoutMs: CALL_MS, maxBytes: MAX_BYTES };
  try {
    const { stdout } = await runProgram('gh', { args, signal, ...options });
    return stdout.toString('utf8');
  } catch (error) {
    throw signal?.aborted ? new ConnectionReadError('cancelled') : obstacleOf(error);
  }
};

function obstacleOf(error: unknown): ConnectionReadError {
  if (!(error instanceof ProgramError)) return new ConnectionReadError('unreachable');
  if (error.code === 'not-found') return new ConnectionReadError('client-not-configured', MISSING);
  if (error.code === 'too-large') return new ConnectionReadError('too-large');
  const told = error.output.stderr.toString('utf8');
  const [, status] = /\bHTTP (\d{3})\b/.exec(told) ?? [];
  // Since it is told where to ask, the command does so even when nobody is signed in: then GitHub refuses.
  if (status === '401' || told.includes('gh auth login')) return new ConnectionReadError('needs-login', SIGN_IN);
  if (status === '404' || status === '410') return new ConnectionReadError('not-found', NOT_THERE);
  return new ConnectionReadError('unreachable', told.includes('rate limit exceeded') ? LIMITED : undefined);
}

/** The arguments of one request to GitHub's interface. */
export const ghApi = (method: 'GET' | 'POST' | 'PATCH', path: string): string[] => [
  ...['api', '--hostname', GITHUB, '--method', method, path],
];

/** What the command has written, as JSON. */
export function ghAnswer(output: string): unknown {
  try {
    return JSON.parse(output);
  } catch {
    throw new ConnectionReadError('invalid-response');
  }
}
