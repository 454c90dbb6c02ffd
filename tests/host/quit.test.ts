import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { build } from 'esbuild';
import { beforeAll, expect, it } from 'vitest';

/** A program whose one service never closes, and which has more to do. */
const hangingProgram = `
  import { Disposal } from '../kernel/disposal.js';
  import { quitOnSignals } from './quit.js';
  const parts = new Disposal();
  parts.own('mail service', undefined, () => new Promise(() => {}));
  quitOnSignals(parts);
  setInterval(() => {}, 1_000);
  console.log('running');
`;
let code: string;
beforeAll(async () => {
  const { outputFiles } = await build({
    stdin: { contents: hangingProgram, resolveDir: resolve(import.meta.dirname, '../../src/host'), loader: 'ts' },
    bundle: true,
    format: 'esm',
    platform: 'node',
    write: false,
  });
  code = outputFiles[0]?.text ?? '';
});

async function run(): Promise<ChildProcess> {
  const program = spawn(process.execPath, ['--input-type=module', '--eval', code]);
  await once(program.stdout, 'data');
  return program;
}

it.concurrent('ends without a service that hangs, and names it', async () => {
  const program = await run();
  program.kill('SIGTERM');
  const [error] = program.stderr ? await once(program.stderr, 'data') : [];
  expect(String(error)).toBe('mail service did not close within 3000 ms.\n');
  expect(await once(program, 'close')).toEqual([1, null]);
});

it.concurrent('ends at once when asked again, but takes the echo of a signal for the same', async () => {
  const program = await run();
  program.kill('SIGINT');
  await wait(50);
  program.kill('SIGINT');
  await wait(600);
  expect(program.exitCode).toBeNull();
  program.kill('SIGINT');
  expect(await once(program, 'close')).toEqual([130, null]);
});
