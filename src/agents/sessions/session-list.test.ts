import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { beforeEach, expect, test } from 'vitest';
import { TalkingAgent } from '../../../tests/kit/talking-agent.js';
import { HANDOFF_CONTEXT, HANDOFF_REQUEST } from '../../contracts/executions/users-words.js';

let agent: TalkingAgent;
beforeEach(async () => {
  agent = await TalkingAgent.create();
});

const begin = async (scope: string) => (await agent.sessions.begin(agent.id, { scope, fresh: true })).sessionId;
const list = (query = '', offset = 0) => agent.sessions.list({ agentId: agent.id, query, offset, trash: false });
const titles = async (...page: Parameters<typeof list>) => (await list(...page)).items.map(({ title }) => title);

test('the latest conversations come first, five at a time', async () => {
  const ids: string[] = [];
  for (const name of ['a', 'b', 'c', 'd', 'e', 'f']) {
    const id = await begin('chat');
    ids.push(id);
    await agent.turn(id, `\n  ${name} 日`.padEnd(300, '😀'), ['fine']);
  }
  const first = ids[0] ?? '';
  await agent.turn(first, 'And then?', ['That was all.'], { status: 'failed' });
  const empty = await begin('chat');
  const page = await list();
  expect(page.nextOffset).toBe(5);
  expect(page.items.map(({ id }) => id)).toEqual([empty, first, ...ids.slice(3).reverse()]);
  expect(page.items[0]).toMatchObject({ title: 'New chat', preview: '', status: 'empty', origin: 'chat' });
  expect(page.items[1]).toMatchObject({
    title: `a 日${'😀'.repeat(48)}`, // no half of one at the hundredth place
    preview: 'And then?',
    status: 'failed',
    at: '2030-01-01T00:06:00.000Z',
    trashed: false,
  });
  expect((await list('', 5)).items.map(({ id }) => id)).toEqual([ids[2], ids[1]]);
  expect(await list('', 5)).toHaveProperty('nextOffset', null);
});

test('a conversation that was handed over has the name that the user gave it', async () => {
  await agent.turn(await begin('chat'), `${HANDOFF_REQUEST}Count the switches${HANDOFF_CONTEXT}None`, ['Six.']);
  expect((await list()).items).toMatchObject([{ title: 'Count the switches', preview: 'Count the switches' }]);
});

test('words are found wherever they were said, in any case and width', async () => {
  const vlan = await begin('chat');
  await agent.turn(vlan, 'Plan the VLAN', ['Which site?']);
  await agent.turn(vlan, 'Oslo', ['Done: ten ports.']);
  const lost = await begin('chat');
  await agent.turn(lost, 'Count the switches', [], { unheard: true, status: 'failed', text: 'Warning: no ports' });
  await agent.turn(lost, 'Again', [], { status: 'cancelled', text: 'Half an answer' });
  await begin('chat');
  expect(await titles(' ｖｌａｎ ')).toEqual(['Plan the VLAN']);
  expect(await titles('ports')).toEqual(['Count the switches', 'Plan the VLAN']);
  expect((await list('half')).items).toMatchObject([{ title: 'Count the switches', preview: 'Again' }]);
  expect((await list('ports')).items[1]).toMatchObject({ preview: 'Oslo' });
  expect(await titles('new chat')).toEqual(['New chat']);
  expect(await titles('router')).toEqual([]);
  await agent.turn(vlan, 'And the router?', ['Later.']);
  expect(await titles('router')).toEqual(['Plan the VLAN']);
});

test('conversations without an entry get one, and those of schedules stay apart until somebody selects them', async () => {
  const copied = randomUUID();
  agent.conversation(copied);
  const nightly = await begin('schedule:nightly');
  await agent.turn(nightly, 'Nightly report', ['Fine.']);
  const restored = randomUUID();
  await agent.turn(restored, 'From a backup', ['Yes.']);
  expect(await titles()).toEqual(['From a backup', 'New chat']);
  await agent.sessions.select(agent.id, nightly);
  expect(await titles()).toEqual(['From a backup', 'Nightly report', 'New chat']);
  const { entries } = JSON.parse(await readFile(agent.path('session-index.json'), 'utf8'));
  expect(entries).toMatchObject([{ id: nightly }, { id: restored, scope: 'legacy' }, { id: copied, protected: true }]);
});
