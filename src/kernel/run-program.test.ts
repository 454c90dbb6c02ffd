import { existsSync } from 'node:fs';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { ProgramError, type ProgramOptions, runProgram } from './run-program.js';

const run = (program: string, args: string[], options: Partial<ProgramOptions> = {}) =>
  runProgram(program, { args, env: { PATH: process.env.PATH }, timeoutMs: 10_000, maxBytes: 1_000, ...options });

const failureOf = async (running: Promise<unknown>): Promise<ProgramError> => {
  const reason = await running.then(String, (error: unknown) => error);
  if (reason instanceof ProgramError) return reason;
  throw new Error(`expected a ProgramError: ${reason}`);
};

test('passes arguments as they are, the input, and no variable of this process', async () => {
  vi.stubEnv('KERNEL_TEST_SECRET', 'leaked');
  const script = 'process.stdin.pipe(process.stdout); console.log(process.argv[1], process.env.KERNEL_TEST_SECRET)';
  const { stdout } = await run(process.execPath, ['-e', script, '$(id); "x'], { input: 'héllo' });
  expect(stdout.toString()).toBe('$(id); "x undefined\nhéllo');
  vi.unstubAllEnvs();
});

test.runIf(process.platform === 'win32')('a script of Windows gets its arguments as they are', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'two words-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  await writeFile(join(folder, 'told.cjs'), 'console.log(JSON.stringify(process.argv.slice(2)))');
  await writeFile(join(folder, 'tell.cmd'), `@"${process.execPath}" "%~dp0told.cjs" %*\r\n`);
  const started = join(folder, 'started');
  const args = ['two words', `"&echo x>${started}&"`, '%PATH%', '^&', 'end\\', ''];
  const { stdout } = await run('tell', args, { env: { PATH: folder, SystemRoot: process.env.SystemRoot } });
  expect(JSON.parse(stdout.toString())).toEqual(args);
  expect(existsSync(started)).toBe(false);
});

test.skipIf(process.platform === 'win32').each([
  ['exit', 'exit 3', () => ({}), { exitCode: 3 }],
  ['exit', 'kill -9 $$', () => ({}), { exitCode: null }],
  ['too-large', 'while :; do echo 0123456789; done', () => ({}), {}],
  ['time-limit', 'sleep 60', () => ({ timeoutMs: 50 }), {}],
  ['aborted', 'sleep 60', () => ({ signal: AbortSignal.timeout(50) }), {}],
  ['aborted', 'sleep 60', () => ({ signal: AbortSignal.abort() }), {}],
] as const)('ends with "%s": %s', async (code, script, options, more) => {
  expect(await failureOf(run('/bin/sh', ['-c', script], options()))).toMatchObject({ code, ...more });
});

test('a failure keeps what was written until then', async () => {
  const { output } = await failureOf(run(process.execPath, ['-e', 'console.error("not logged in"); process.exit(1)']));
  expect(output.stderr.toString()).toBe('not logged in\n');
});

test('a program that cannot start is told from one that fails', async () => {
  expect(await failureOf(run('no-such-program', []))).toMatchObject({ code: 'not-found' });
  expect(await failureOf(run(import.meta.dirname, []))).toMatchObject({ code: 'not-started' });
  expect(await failureOf(run('/bin/echo', ['a\0b']))).toMatchObject({ code: 'not-started' });
});

describe.skipIf(process.platform === 'win32')('nothing goes on running', () => {
  /** Ignores requests to end, and has a child that does too. Writes both process ids. */
  const stubborn = 'trap "" TERM HUP INT; sh -c \'trap "" TERM HUP INT; echo $$; sleep 9\' & echo $$;';
  const isAlive = async (pid: string) => {
    const status = await readFile(`/proc/${pid}/stat`, 'utf8').catch(() => undefined);
    if (status) return !/\) [ZX] /.test(status); // an init that never reaps keeps the entry
    try {
      return process.kill(Number(pid), 0);
    } catch {
      return false;
    }
  };

  test.each([
    ['after the time limit', `${stubborn} sleep 9`, 500],
    ['after the program itself has ended', `${stubborn} sleep 0.1`, 10_000],
  ])('%s', async (_, script, timeoutMs) => {
    const running = run('/bin/sh', ['-c', script], { timeoutMs });
    const { stdout } = await running.catch((error: ProgramError) => error.output);
    const pids = stdout.toString().trim().split('\n');
    expect(pids).toHaveLength(2);
    await vi.waitFor(async () => expect(await Promise.all(pids.map(isAlive))).toEqual([false, false]));
  });
});
