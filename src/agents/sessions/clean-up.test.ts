import { mkdir, readdir, readFile, rename, writeFile } from 'node:fs/promises';
import { beforeEach, expect, test } from 'vitest';
import { TalkingAgent } from '../../../tests/kit/talking-agent.js';

const HOUR_MS = 60 * 60 * 1_000;
const DAY_MS = 24 * HOUR_MS;

let agent: TalkingAgent;
beforeEach(async () => {
  agent = await TalkingAgent.create();
});

const begin = async (scope: string) => (await agent.sessions.begin(agent.id, { scope, fresh: true })).sessionId;
const cleanup = () => agent.sessions.cleanup(agent.id);
const trashed = async () =>
  (await agent.sessions.list({ agentId: agent.id, query: '', offset: 0, trash: true })).items.map(({ id }) => id);
const namesIn = (folder: string) => readdir(agent.path(folder)).catch(() => []);

test('a conversation goes to the trash when nothing was said in it for a day, and is deleted a month later', async () => {
  const forgotten = await begin('chat');
  agent.conversation(forgotten);
  await writeFile(agent.path('sessions', `${forgotten}.files`, 'picture'), 'x');
  agent.now += 2 * HOUR_MS;
  const recent = await begin('chat');
  const said = await begin('chat');
  agent.conversation(said).append({ type: 'message', message: { role: 'user', content: 'x', timestamp: 0 } });
  await agent.turn(await begin('chat'), 'x', ['y']);
  await begin('chat'); // selected, as the last one

  agent.now += DAY_MS - HOUR_MS;
  expect(await cleanup()).toEqual({ moved: 1, purged: 0 });
  expect(await namesIn('session-trash')).toEqual([`session_${forgotten}.jsonl`]);
  agent.now += DAY_MS;
  expect(await cleanup()).toEqual({ moved: 1, purged: 0 });
  expect(await trashed()).toEqual([recent, forgotten]);

  await agent.sessions.restore(agent.id, recent);
  agent.now += 30 * DAY_MS;
  expect(await cleanup()).toEqual({ moved: 0, purged: 1 });
  expect(await namesIn('session-trash')).toEqual([]);
  expect((await namesIn('sessions')).filter((name) => name.includes(forgotten))).toEqual([]);
  await expect(agent.sessions.restore(agent.id, forgotten)).rejects.toEqual(
    expect.objectContaining({ code: 'AGENT_NOT_FOUND', message: 'Trashed conversation was not found.' }),
  );
  expect(await cleanup()).toEqual({ moved: 0, purged: 0 }); // a restored conversation stays
});

test('of a schedule that goes well the ten latest conversations stay, and at most ten go at a time', async () => {
  const runs: string[] = [];
  for (let run = 0; run < 22; run++) {
    runs.push(await begin('schedule:nightly'));
    await agent.turn(runs[run] ?? '', 'Report', ['Fine.'], run === 3 ? { status: 'failed' } : {});
  }
  agent.now += 29 * DAY_MS;
  expect(await cleanup()).toEqual({ moved: 0, purged: 0 });
  agent.now += 2 * DAY_MS;
  expect([await cleanup(), await cleanup(), await cleanup()].map(({ moved }) => moved)).toEqual([10, 1, 0]);
  const left = runs.filter((_, run) => run === 3 || run >= 12);
  expect((await namesIn('sessions')).filter((name) => name.endsWith('.jsonl')).sort()).toEqual(
    left.map((id) => `session_${id}.jsonl`).sort(),
  );
});

test('nothing goes as long as an execution may belong to any conversation', async () => {
  await begin('chat');
  await begin('chat');
  const run = await agent.turn(crypto.randomUUID(), 'x', ['y']);
  const record = agent.path('executions', run, 'record.json');
  const text = await readFile(record, 'utf8');
  agent.now += 2 * DAY_MS;
  for (const damaged of [text.slice(0, 99), text.replace('"sessionId"', '"session"')]) {
    await writeFile(record, damaged);
    expect(await cleanup()).toEqual({ moved: 0, purged: 0 });
  }
  // The conversation without an execution has got its entry all the same.
  expect(JSON.parse(await readFile(agent.path('session-index.json'), 'utf8')).entries).toHaveLength(3);
  await writeFile(record, text);
  const killed = agent.path('executions', crypto.randomUUID());
  await mkdir(killed);
  await writeFile(`${killed}/.stage-${crypto.randomUUID()}`, text.slice(0, 99));
  expect(await cleanup()).toEqual({ moved: 1, purged: 0 });
});

test('a move that a killed process has begun is finished', async () => {
  const forgotten = await begin('chat');
  agent.conversation(forgotten);
  await begin('chat');
  agent.now += 2 * DAY_MS;
  await cleanup();
  const name = `session_${forgotten}.jsonl`;
  await rename(agent.path('session-trash', name), agent.path('sessions', name));
  await cleanup();
  expect(await namesIn('session-trash')).toEqual([name]);

  // Whoever has put a copy back must not lose it, nor the other one.
  await writeFile(agent.path('sessions', name), 'copy');
  const refused = expect.objectContaining({ message: 'Duplicate conversation files require inspection.' });
  await expect(agent.sessions.restore(agent.id, forgotten)).rejects.toEqual(refused);
  await expect(cleanup()).rejects.toEqual(refused);
  expect(await readFile(agent.path('sessions', name), 'utf8')).toBe('copy');
});
