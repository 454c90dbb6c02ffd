import { spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'esbuild';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { SessionManager } from '../session/manager.js';
import { scriptedModel, scriptedSession } from './scripted-session.fixture.js';
import { messageText } from './transcript.js';

let folder: string;
let program: string;
beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'killed-'));
  program = join(folder, 'program.mjs');
  const entryPoints = [join(import.meta.dirname, 'talking-program.fixture.ts')];
  await build({ entryPoints, outfile: program, bundle: true, platform: 'node', format: 'esm', logLevel: 'error' });
});
afterAll(() => rmSync(folder, { recursive: true }));

/** Starts the program, kills it when it has told enough, and gives the lines that it told. */
async function tellUntilKilled(mode: 'counts' | 'prompts', isEnough: (told: string) => boolean): Promise<string[]> {
  const conversations = join(folder, mode);
  await rm(conversations, { recursive: true, force: true });
  const child = spawn(process.execPath, [program, conversations, mode], { stdio: ['ignore', 'pipe', 'inherit'] });
  let told = '';
  for await (const piece of child.stdout) {
    told += piece;
    if (isEnough(told)) child.kill('SIGKILL');
  }
  return told.split('\n').slice(0, -1);
}

/** Opens the conversation, whose file must then be whole. */
function goOn(mode: string) {
  const path = join(folder, mode, 'session_a-conversation.jsonl');
  const manager = SessionManager.open(path);
  const lines = readFileSync(path, 'utf8').trimEnd().split('\n');
  expect(lines.slice(1).map((line) => JSON.parse(line).id)).toEqual(manager.entries.map(({ id }) => id));
  return scriptedSession([], { manager, model: { ...scriptedModel, contextWindow: 1e12 } });
}

it('goes on with every word that was heard of an answer', async () => {
  const told = (await tellUntilKilled('counts', (text) => text.length > 5000)).join('');
  const { session, requests } = goOn('counts');
  expect(await session.prompt('Go on')).toBe('stop');
  const heard = requests[0]?.messages.map(messageText)[1];
  expect(told).toMatch(/^0 1 2 .* 999 /);
  expect(heard?.slice(0, told.length)).toBe(told);
});

it.each([1, 3])('loses no message when it is killed while it writes (%i)', async (messages) => {
  const told = await tellUntilKilled('prompts', (text) => text.split('\n').length > messages);
  const said = goOn('prompts').session.messages.map(messageText);
  const complete = said.filter((text) => text.endsWith('x.')).map((text) => text.slice(0, 36));
  expect(complete.slice(0, told.length)).toEqual(told);
});
