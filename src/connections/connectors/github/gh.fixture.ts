import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { onTestFinished, vi } from 'vitest';

/** Words and ends are those of the command itself, version 2.23. */
const program = `#!${process.execPath}
const { appendFileSync, readFileSync } = require('node:fs');
const [command, ...args] = process.argv.slice(2);
appendFileSync(__dirname + '/calls', JSON.stringify({ args: [command, ...args], env: process.env }) + '\\n');
const refuse = (text, code = 1) => { process.stderr.write(text + '\\n'); process.exit(code); };
if (command === '--version') { console.log('gh version 2.23.0 (2023-02-27)'); process.exit(); }
if (command !== 'api') refuse('unknown command "' + command + '" for "gh"');
const flags = { '--hostname': '', '--method': 'GET', '--jq': '', '--raw-field': '' };
const paths = [];
while (args.length > 0) {
  const arg = args.shift();
  if (!arg.startsWith('-')) paths.push(arg);
  else if (arg in flags) flags[arg] = args.shift();
  else refuse('unknown flag: ' + arg);
}
if (paths.length !== 1) refuse('accepts 1 arg(s), received ' + paths.length);
if (!process.env.GH_HOST && !process.env.GH_TOKEN) {
  refuse('To get started with GitHub CLI, please run:  gh auth login', 4);
}
const answers = JSON.parse(readFileSync(__dirname + '/answers.json', 'utf8'));
const answer = answers[flags['--method'] + ' ' + paths[0]] ?? { status: 404, message: 'Not Found' };
if (answer.status) {
  process.stdout.write(JSON.stringify({ message: answer.message }));
  refuse('gh: ' + answer.message + ' (HTTP ' + answer.status + ')');
}
if (answer.isOffline) refuse('error connecting to api.github.com\\ncheck your internet connection');
if (answer.hangs) setInterval(() => {}, 1000);
else if (answer.floods) process.stdout.write('x'.repeat(2 ** 23));
else if (answer.asks) { process.stdout.write('Continue? '); process.stdin.on('end', () => process.exit(1)).resume(); }
else if (flags['--jq']) console.log(answer[flags['--jq'].slice(1)]);
else process.stdout.write(typeof answer === 'string' ? answer : JSON.stringify(answer));
`;

/** What GitHub answers to "GET user" and so on: JSON, a text as it is, a refusal, or what else can happen to the command. */
export type GhAnswer =
  | unknown
  | { status: number; message: string }
  | { isOffline: true }
  | { hangs: true }
  | { floods: true }
  | { asks: true };

/** Stands on the path as "gh" until the test ends. It answers what the test says, and nothing else. */
export async function installGh(answers: Record<string, GhAnswer> = {}) {
  const folder = await mkdtemp(join(tmpdir(), 'gh-'));
  onTestFinished(async () => {
    vi.unstubAllEnvs();
    await rm(folder, { recursive: true });
  });
  const known: Record<string, GhAnswer> = { 'GET user': { id: 42 } };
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
