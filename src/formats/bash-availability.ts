import { runProgram } from '../kernel/run-program.js';

/** The system's own program that confines others. */
export const SANDBOX = '/usr/bin/sandbox-exec';
export const BASH = '/bin/bash';

export interface BashAvailability {
  readonly available: boolean;
  readonly platform: string;
  /** Null when it is available. */
  readonly reason: string | null;
}

let known: Promise<BashAvailability> | undefined;

/** Whether agents can have a confined Bash on this computer. It is tried once. */
export function bashAvailability(): Promise<BashAvailability> {
  known ??= tryBash(process.platform);
  return known;
}

export async function tryBash(platform: string): Promise<BashAvailability> {
  const unavailable = (reason: string) => ({ available: false, platform, reason });
  if (platform !== 'darwin') return unavailable('Confined Bash is currently provisioned for macOS only.');
  const trial = ['--noprofile', '--norc', '-c', 'printf vopras-bash-ready'];
  const args = ['-p', '(version 1)(allow default)', BASH, ...trial];
  return runProgram(SANDBOX, { args, env: { PATH: '/usr/bin:/bin' }, timeoutMs: 3_000, maxBytes: 1_024 }).then(
    () => ({ available: true, platform, reason: null }),
    () => unavailable('The macOS Bash sandbox cannot start. Basic tools and voprascli remain available.'),
  );
}
