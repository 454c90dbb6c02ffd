import { randomBytes, randomUUID } from 'node:crypto';
import { appendFile, copyFile, readFile, rename, rm, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Message, Tool } from '@ulmira/pi-runtime';
import { beforeEach, expect, test } from 'vitest';
import { calls, type ScriptedAnswer, says } from '../../../packages/pi-runtime/src/agent/scripted-session.fixture.js';
import { TalkingAgent, type TurnOptions } from '../../../tests/kit/talking-agent.js';
import type { SessionPageSchema } from '../../contracts/agents/sessions.js';
import { JSON_PAYLOAD_BUDGET } from '../../contracts/limits.js';
import { agentContext } from '../../executions/scripted-worker.fixture.js';
import { withExecutionContext } from '../../formats/execution-context.js';
import { agentMemoryContext } from '../../formats/memory-context.js';

const chat = randomUUID();
const ls: Tool = {
  name: 'ls',
  label: 'List files',
  description: '',
  parameters: { type: 'object' },
  execute: async () => ({ content: [{ type: 'text', text: 'a.md' }] }),
};

let agent: TalkingAgent;
const begin = async (id?: string) => {
  agent = await TalkingAgent.create(id);
  agent.conversation(chat);
  await agent.sessions.select(agent.id, chat);
};
beforeEach(() => begin());

const file = () => agent.path('sessions', `session_${chat}.jsonl`);
const recordOf = (executionId: string) => agent.path('executions', executionId, 'record.json');
const page = (offset = 0, expectedRevision?: string) =>
  agent.sessions.read({ agentId: agent.id, offset, expectedRevision });
/** The fields of each message that tell how it is shown. */
const shown = async () =>
  (await agent.read()).messages.map(({ text, kind, executionStatus, resultOwner }) => [
    text,
    kind,
    executionStatus,
    resultOwner,
  ]);

test('a conversation is shown as its user saw it', async () => {
  expect(await page()).toMatchObject({ sessionId: chat, messages: [], nextOffset: null, incomplete: false });
  const connectionIds = [randomUUID()];
  const run = await agent.turn(chat, 'Which files are there?', [calls('ls', { path: '.' }), 'One: a.md'], {
    tools: [ls],
    selectedConnectionIds: connectionIds,
  });
  expect(await shown()).toEqual([
    ['Which files are there?', undefined, 'succeeded', false],
    ['', 'process', 'succeeded', false],
    ['Files listed', 'process', 'succeeded', false],
    ['One: a.md', 'reply', 'succeeded', true],
  ]);
  const { messages } = await agent.read();
  expect(messages.map(({ role, activity, executionId }) => [role, activity, executionId])).toEqual([
    ['user', false, run],
    ['assistant', false, run],
    ['assistant', true, run],
    ['assistant', false, run],
  ]);
  expect(await page(99)).toMatchObject({ connectionIds, messages: [], nextOffset: null });
});

test('long messages come in pieces that never split a character', async () => {
  const text = `${'a'.repeat(899)}😀${'b'.repeat(1_099)}`;
  const thinking = 'c'.repeat(1_000);
  const content = [
    { type: 'thinking' as const, thinking },
    { type: 'text' as const, text },
  ];
  await agent.turn(chat, 'x', [{ content }]);
  const pieces = await Promise.all([1, 2, 3].map((offset) => page(offset)));
  const lengths = pieces.map(({ messages: [piece] }) => [piece?.text.length, piece?.thinking?.length]);
  expect(lengths).toEqual([
    [899, 900],
    [900, 100],
    [201, 0],
  ]);
  const whole = await agent.read();
  expect(whole.messages[1]).toMatchObject({ text, thinking, truncated: false });
  expect(whole.incomplete).toBe(false);

  await agent.turn(chat, 'y', [`${'d'.repeat(63_999)}😀`], { text: '' });
  const longer = await agent.read();
  expect(longer.incomplete).toBe(true);
  expect(longer.messages[3]).toMatchObject({ text: 'd'.repeat(63_999), truncated: true });
});

test('a reader learns when the conversation changes, and of nothing that nobody sees', async () => {
  const run = await agent.turn(chat, 'one', ['1']);
  const { revision } = await page();
  const parentId = agent.conversation(chat).entries.at(-1)?.id;
  await appendFile(file(), `${JSON.stringify({ id: 'cost', parentId, timestamp: '', type: 'usage' })}\n`);
  expect(await page(1, revision)).toMatchObject({ revision });

  // The record of a past execution changes only by hand. Its readers are told after the next start.
  await writeFile(recordOf(run), (await readFile(recordOf(run), 'utf8')).replace('"succeeded"', '"failed"'));
  expect(await page(0, revision)).toMatchObject({ revision });
  agent.restart();
  const changed = expect.objectContaining({ message: 'Conversation content changed while loading.' });
  await expect(page(0, revision)).rejects.toEqual(changed);

  const next = await page();
  expect(next.messages).toMatchObject([{ executionStatus: 'failed' }]);
  await agent.turn(chat, 'two', ['2']);
  await expect(page(1, next.revision)).rejects.toEqual(changed);
  const { revision: after } = await page();
  await writeFile(file(), (await readFile(file(), 'utf8')).replace('"text":"2"', '"text":"3"'));
  await expect(page(1, after)).rejects.toEqual(changed);
  expect((await shown()).at(-1)).toEqual(['3', 'unknown', undefined, false]);
});

test('executions without an answer leave a card, in the state in which they ended', async () => {
  await agent.turn(chat, 'stopped', [], { status: 'cancelled', text: 'So far' });
  await agent.turn(chat, 'silent', [], { status: 'failed' });
  await agent.turn(chat, 'unheard', ['x'], { status: 'failed', unheard: true });
  const interrupted = await agent.turn(chat, 'interrupted', [], { status: 'running', text: 'Beginning' });
  agent.live.add(interrupted);
  const before = await shown();
  expect(before.at(-1)).toEqual(['interrupted', undefined, 'running', false]);
  const { revision } = await page();
  agent.live.clear();
  await expect(page(1, revision)).rejects.toThrow('Conversation content changed while loading.');
  expect(await shown()).toEqual([
    ['stopped', undefined, 'cancelled', false],
    ['So far', 'partial', 'cancelled', true],
    ['silent', undefined, 'failed', false],
    ['unheard', 'partial', 'failed', false],
    ['interrupted', undefined, 'failed', false],
    ['Beginning', 'partial', 'failed', true],
  ]);
});

test('what the user has said is shown where they said it, also when the conversation never got it', async () => {
  await rm(file());
  const first = await agent.turn(chat, 'first words', [], { status: 'cancelled', unheard: true });
  expect(await shown()).toEqual([['first words', 'partial', 'cancelled', false]]);
  const { revision: expectedRevision } = await page();
  await agent.sessions.begin(agent.id, { scope: 'chat', expected: chat, expectedRevision });

  const second = await agent.turn(chat, 'second', ['2'], { status: 'running' });
  agent.live.add(second);
  const words = ['second', 'and quickly', 'wait'];
  await agent.records.keepWords(agentContext({ id: agent.id, sessionId: chat }), second, words);
  expect((await shown()).map(([text]) => text)).toEqual(['first words', 'second', '2']);
  agent.live.clear(); // the host was killed
  await agent.turn(chat, 'third', ['3']);
  const texts = ['first words', 'second', '2', 'and quickly', 'wait', 'third', '3'];
  expect((await shown()).map(([text]) => text)).toEqual(texts);
  expect((await agent.read()).messages[0]).toMatchObject({ role: 'user', executionId: first });
});

test('a message is there before the worker has written it down', async () => {
  agent.live.add(await agent.turn(chat, 'Look', [], { status: 'running', unheard: true }));
  expect(await shown()).toEqual([['Look', 'pending', 'running', false]]);
});

test('pictures are read in pieces, and only those of the selected conversation', async () => {
  const [picture, other] = ['a'.repeat(64), 'b'.repeat(64)];
  const bytes = randomBytes(50_000);
  await agent.turn(chat, 'Look', ['Yes.']);
  await writeFile(agent.path('sessions', `${chat}.files`, picture), bytes);
  const elsewhere = agent.conversation(randomUUID());
  await writeFile(agent.path('sessions', `${elsewhere.getSessionId()}.files`, other), bytes);
  const read = (picture: string, offset = 0) => agent.sessions.read({ agentId: agent.id, offset, picture });
  const pieces: Buffer[] = [];
  for (let offset: number | null = 0; offset !== null; ) {
    const reply: SessionPageSchema = await read(picture, offset);
    expect(JSON.stringify(reply).length).toBeLessThan(JSON_PAYLOAD_BUDGET);
    pieces.push(Buffer.from(reply.picture ?? '', 'base64'));
    offset = reply.nextOffset;
  }
  expect(Buffer.concat(pieces).equals(bytes)).toBe(true);
  await expect(read(other)).rejects.toThrow('has been deleted');
});

test('what was once shown stays, whatever is written between two looks and during them', async () => {
  const turns: [string, (string | ScriptedAnswer)[], TurnOptions][] = [
    ['one', ['1'], {}],
    ['two', [calls('ls', { path: '.' }), '2'], { tools: [ls] }],
    ['stopped', [], { status: 'cancelled', text: 'So far' }],
    ['three', ['3'], {}],
    ['unheard', ['x'], { status: 'failed', unheard: true }],
    ['four', ['4'], {}],
    ['five', ['5'], {}],
  ];
  for (const [prompt, answers, options] of turns) {
    let isUnderWay = true;
    let wasThere = false;
    const turn = agent.turn(chat, prompt, answers, options).finally(() => {
      isUnderWay = false;
    });
    while (isUnderWay) {
      const { messages } = await agent.read().catch(() => ({ messages: undefined })); // it has changed while it was read
      const times: number = messages?.filter(({ text }) => text === prompt).length ?? Number(wasThere);
      expect(times).toBe(Number(wasThere || times > 0));
      wasThere = times > 0;
    }
    await turn;
    const grown = await agent.read();
    expect(grown.messages.map(({ text }) => text)).toContain(prompt);
    const { sessions } = agent;
    agent.restart(); // who knows nothing yet sees the same
    expect(await agent.read()).toEqual(grown);
    agent.sessions = sessions;
  }
  expect((await agent.read()).messages.map(({ text }) => text).filter((text) => /^\w+$/.test(text))).toEqual([
    'one',
    '1',
    'two',
    '2',
    'stopped',
    'three',
    '3',
    'unheard',
    'four',
    '4',
    'five',
    '5',
  ]);
});

test('a conversation can be of any length; one endless line costs no others', async () => {
  await agent.turn(chat, 'one', ['1']);
  const conversation = agent.conversation(chat);
  const result = (length: number): Message => {
    const text = 'x'.repeat(length);
    const content = [{ type: 'text' as const, text }];
    return { role: 'toolResult', toolCallId: 'c', toolName: 'read', content, isError: false, timestamp: 0 };
  };
  for (let megabytes = 0; megabytes < 40; megabytes++) {
    conversation.append({ type: 'message', message: result(2 ** 20) });
  }
  conversation.append({ type: 'message', message: { role: 'user', content: 'two', timestamp: 0 } });
  expect(await agent.read()).toMatchObject({ incomplete: false, messages: [{}, { text: '1' }, { text: 'two' }] });
  conversation.append({ type: 'message', message: result(2 ** 24) });
  conversation.append({ type: 'message', message: { role: 'user', content: 'three', timestamp: 0 } });
  const messages = ['one', '1', 'two', 'three'].map((text) => ({ text }));
  expect(await agent.read()).toMatchObject({ incomplete: true, messages });
});

test('an unfinished creation tells what it has done, below its last answer or in place of one', async () => {
  await begin('create-agent');
  const summary = expect.stringMatching(/^\*\*Application recovery summary\*\*/);
  await agent.turn(chat, 'one', [says('Saving…')], { status: 'running' });
  await agent.turn(chat, 'two', [], { status: 'running' });
  expect(await shown()).toEqual([
    ['one', undefined, 'failed', false],
    [expect.stringMatching(/^Saving…\n\n\*\*Application recovery summary\*\*/), 'partial', 'failed', true],
    ['two', undefined, 'failed', false],
    [summary, 'partial', 'failed', true],
  ]);

  await agent.turn(chat, 'three', [calls('ls', { path: '.' }), 'Saved.'], { status: 'running', tools: [ls] });
  const whole = await readFile(file(), 'utf8');
  await writeFile(file(), whole.slice(0, whole.indexOf('\n', whole.lastIndexOf('"role":"toolResult"')) + 1));
  expect((await shown()).slice(-2)).toEqual([
    ['Files listed', 'process', 'failed', false],
    [summary, 'partial', 'failed', true],
  ]);
});

test('prompts without a note are recognised by what their execution was told', async () => {
  const memory = { revision: 3, content: '## tone\nBe brief.', complete: true, legacyImport: 'complete' as const };
  await agent.turn(chat, 'hello', [], { unheard: true, context: { memory } });
  const sent = withExecutionContext(`hello${agentMemoryContext({ id: agent.id, memory })}`);
  const conversation = agent.conversation(chat);
  for (const content of [sent, `${sent} `]) {
    conversation.append({ type: 'message', message: { role: 'user', content, timestamp: 0 } });
  }
  expect((await shown()).map(([text]) => text)).toEqual(['hello', `${sent} `]);
});

test('a note cannot lead to a file elsewhere', async () => {
  const run = await agent.turn(chat, 'one', ['1']);
  await rename(agent.path('executions', run), agent.path('elsewhere'));
  await writeFile(file(), (await readFile(file(), 'utf8')).replaceAll(run, '../elsewhere'));
  expect(await shown()).toEqual([
    ['one', undefined, undefined, false],
    ['1', 'reply', undefined, false],
  ]);
});

test('damaged lines cost no others', async () => {
  await agent.turn(chat, 'one', ['1']);
  await agent.turn(chat, 'two', ['2']);
  const lines = (await readFile(file(), 'utf8')).split('\n');
  const torn = lines.findIndex((line) => line.includes('"text":"1"'));
  lines[torn] = lines[torn]?.slice(0, 99) ?? '';
  await writeFile(file(), lines.join('\n').slice(0, -9));
  expect((await shown()).map(([text]) => text)).toEqual(['one', 'two']);
  expect(await page()).toMatchObject({ incomplete: true });
});

test.each<[string, string, () => Promise<void>]>([
  [
    'two files for it',
    'Duplicate conversation files require inspection.',
    () => copyFile(file(), agent.path('sessions', `copy_${chat}.jsonl`)),
  ],
  [
    'the file of another',
    'Saved conversation header is invalid; no context was replaced.',
    async () => writeFile(file(), (await readFile(file(), 'utf8')).replace(chat, randomUUID())),
  ],
  [
    'a link',
    'Invalid conversation file.',
    async () => {
      await copyFile(file(), join(agent.directory, 'elsewhere'));
      await rm(file());
      await symlink(join(agent.directory, 'elsewhere'), file());
    },
  ],
  ['no file any more', 'Saved conversation context is unavailable. Start a new chat to continue.', () => rm(file())],
])('a conversation with %s is neither read nor continued', async (_name, message, damage) => {
  await agent.turn(chat, 'one', ['1']);
  await damage();
  const refused = expect.objectContaining({ code: 'AGENT_INVALID', message });
  await expect(page()).rejects.toEqual(refused);
  await expect(agent.sessions.begin(agent.id, { scope: 'chat' })).rejects.toEqual(refused);
});
