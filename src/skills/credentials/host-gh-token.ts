import { runProgram } from '../../kernel/run-program.js';

/** The token with which the user is signed in to `gh` on this computer; null without one. */
export async function resolveHostGhToken(): Promise<string | null> {
  const options = { args: ['auth', 'token'], env: process.env, timeoutMs: 3_000, maxBytes: 65_536 };
  const output = await runProgram('gh', options).catch(() => undefined);
  return output?.stdout.toString('utf8').trim() || null;
}
