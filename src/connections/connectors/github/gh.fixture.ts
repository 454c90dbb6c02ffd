import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { onTestFinished, vi } from 'vitest';

const program = `#!${process.execPath}
const { appendFileSync, readFileSync } = require('node:fs');
const args = process.argv.slice(2);
appendFileSync(__dirname + '/calls', JSON.stringify({ args, env: process.env }) + '\\n');
const [method, path] = args[0] === '--version' ? ['GET', 'version'] : args.slice(4);
const answer = JSON.parse(readFileSync(__dirname + '/answers.json', 'utf8'))[method + ' ' + path];
if (answer === undefined) { process.stderr.write('HTTP 404'); process.exit(1); }
if (answer.fails) { process.stderr.write(answer.fails); process.exit(1); }
if (answer.hangs) setInterval(() => {}, 1000);
else if (answer.floods) process.stdout.write('x'.repeat(2 ** 23));
else if (answer.asks) { process.stdout.write('Continue? '); process.stdin.on('end', () => process.exit(1)).resume(); }
else process.stdout.write(typeof answer === 'string' ? answer : JSON.stringify(answer));
`;

/** What the command answers to "GET user" and so on: JSON, a text as it is, or one of these. */
export type GhAnswer = unknown | { fails: string } | { hangs: true } | { floods: true } | { asks: true };

/** Stands on the path as "gh" until the test ends. It answers what the test says, and nothing else. */
export async function installGh(answers: Record<string, GhAnswer> = {}) {
  const folder = await mkdtemp(join(tmpdir(), 'gh-'));
  onTestFinished(async () => {
    vi.unstubAllEnvs();
    await rm(folder, { recursive: true });
  });
  const known: Record<string, GhAnswer> = { 'GET version': 'gh 2', 'GET user': '42\n' };
  const answer = (more: Record<string, GhAnswer>) =>
    writeFile(join(folder, 'answers.json'), JSON.stringify(Object.assign(known, more)));
  await answer(answers);
  await writeFile(join(folder, 'gh'), program, { mode: 0o700 });
  vi.stubEnv('PATH', folder + delimiter + process.env.PATH);
  vi.stubEnv('GH_DEBUG', 'api');
  vi.stubEnv('GH_TOKEN', 'token');
  return {
    answer,
    calls: async (): Promise<{ args: string[]; env: Record<string, string> }[]> => {
      const log = await readFile(join(folder, 'calls'), 'utf8').catch(() => '');
      return log
        .split('\n')
        .filter(Boolean)
        .map((line) => JSON.parse(line));
    },
  };
}
