import { randomUUID } from 'node:crypto';
import { readFile, rm, writeFile } from 'node:fs/promises';
import { beforeEach, expect, test } from 'vitest';
import { TalkingAgent } from '../../../tests/kit/talking-agent.js';
import { legacySessionCompatibilityKey, sessionCompatibilityKey } from '../../formats/session-key.js';

let agent: TalkingAgent;
beforeEach(async () => {
  agent = await TalkingAgent.create();
});

const index = async () => JSON.parse(await readFile(agent.path('session-index.json'), 'utf8'));
const begin = (scope: string, more: object = {}) => agent.sessions.begin(agent.id, { scope, ...more });
const refused = (code: string, message: string) => expect.objectContaining({ code, message });
const busy = refused('AGENT_CONFLICT', 'Wait for the current task to finish.');
const reload = refused('AGENT_CONFLICT', 'Conversation changed; reload before sending.');
const otherTools = refused(
  'AGENT_CONFLICT',
  'This conversation belongs to different or unverified runtime settings. Start a new chat to continue; retained history was not changed.',
);

test('the chat, runs by hand and each schedule go on with conversations of their own', async () => {
  const chat = await begin('chat', { expected: null });
  expect(await index()).toEqual({
    version: 1,
    selected: chat.sessionId,
    scopes: {},
    entries: [
      {
        id: chat.sessionId,
        scope: 'chat',
        createdAt: '2030-01-01T00:00:00.000Z',
        touchedAt: '2030-01-01T00:00:00.000Z',
        title: '',
        protected: false,
        trashedAt: null,
        purged: false,
      },
    ],
  });
  const nightly = await begin('schedule:nightly');
  expect(await agent.sessions.current(agent.id)).toBe(chat.sessionId);
  const manual = await begin('manual');
  expect(await agent.sessions.current(agent.id)).toBe(manual.sessionId); // the user goes on talking about the run
  const again = [await begin('schedule:nightly'), await begin('manual'), await begin('chat')];
  expect(again.map(({ sessionId }) => sessionId)).toEqual([nightly.sessionId, manual.sessionId, manual.sessionId]);
  const fresh = await begin('schedule:nightly', { fresh: true });
  expect(new Set([chat, nightly, manual, fresh].map(({ sessionId }) => sessionId)).size).toBe(4);

  await agent.sessions.invalidate(agent.id);
  expect(await index()).toMatchObject({ selected: null, scopes: {}, entries: { length: 4 } });
  agent.isBusy = true;
  const { sessions, id } = agent;
  for (const change of [
    () => begin('chat'),
    () => sessions.invalidate(id),
    () => sessions.select(id, chat.sessionId),
    () => sessions.restore(id, chat.sessionId),
    () => sessions.cleanup(id),
  ]) {
    await expect(change()).rejects.toEqual(busy);
  }
});

test.each(['schedule:nightly', 'manual'])(
  'a run (%s) begins another conversation when its own no longer fits',
  async (scope) => {
    const run = (compatibilityKey: string) => begin(scope, { compatibilityKey });
    const { sessionId } = await run('resources-v2:a');
    await agent.turn(sessionId, 'Sum up.', ['Done.']);
    const next = await run('resources-v2:b');
    expect(next.sessionId).not.toBe(sessionId);
    expect(await run('resources-v2:b')).toMatchObject({ sessionId: next.sessionId });
    await agent.turn(next.sessionId, 'Sum up.', ['Done.']);
    await rm(agent.path('sessions', `session_${next.sessionId}.jsonl`));
    expect((await run('resources-v2:b')).sessionId).not.toBe(next.sessionId);
    expect((await index()).entries).toHaveLength(3);
  },
);

test('of two messages at once that begin a conversation one is sent', async () => {
  const sent = await Promise.allSettled([1, 2].map(() => begin('chat', { expected: null, expectedRevision: 'empty' })));
  const [refusal, ...others] = sent.filter(({ status }) => status === 'rejected');
  expect(refusal).toMatchObject({ reason: reload });
  expect(others).toEqual([]);
  expect((await index()).entries).toHaveLength(1);
});

test('a message goes only into the conversation that its author has read', async () => {
  const { sessionId } = await begin('chat');
  await agent.turn(sessionId, 'one', ['1']);
  const { revision } = await agent.read();
  const path = agent.path('sessions', `session_${sessionId}.jsonl`);
  expect(await begin('chat', { expected: sessionId, expectedRevision: revision })).toMatchObject({ sessionFile: path });
  await agent.turn(sessionId, 'two', ['2']);
  const before = await readFile(agent.path('session-index.json'), 'utf8');
  await expect(begin('chat', { expected: null })).rejects.toEqual(reload);
  await expect(begin('chat', { expected: sessionId, expectedRevision: revision })).rejects.toEqual(
    refused('AGENT_CONFLICT', 'Conversation content changed; reload before sending.'),
  );
  expect(await readFile(agent.path('session-index.json'), 'utf8')).toBe(before);
});

test('a start that fails leaves the index as it was, byte for byte', async () => {
  const first = await begin('chat');
  await first.undo();
  await expect(index()).rejects.toThrow('ENOENT');

  await begin('chat');
  const edited = JSON.stringify({ ...(await index()), note: 'by hand' }, null, 4);
  await writeFile(agent.path('session-index.json'), edited);
  const second = await begin('manual');
  expect(await index()).not.toHaveProperty('note');
  await second.undo();
  expect(await readFile(agent.path('session-index.json'), 'utf8')).toBe(edited);
});

test('a conversation keeps the tools that it was begun with', async () => {
  const { sessionId } = await begin('chat', { compatibilityKey: 'resources-v2:a' });
  await agent.turn(sessionId, 'one', ['1']);
  await expect(begin('chat', { compatibilityKey: 'resources-v2:b' })).rejects.toEqual(otherTools);
  expect(await begin('chat')).toMatchObject({ sessionId, compatibilityKey: 'resources-v2:a' });

  const found = randomUUID();
  await agent.turn(found, 'from a backup', ['1']);
  expect(await agent.sessions.select(agent.id, found)).toBe(found);
  expect((await index()).entries.at(-1)).toMatchObject({ id: found, scope: 'legacy', protected: true });
  await expect(begin('chat', { compatibilityKey: 'resources-v2:a' })).rejects.toEqual(otherTools);
});

test('a key of the earlier form gives way to what an execution was told', async () => {
  const destination = { provider: 'openai' as const, model: 'm', api: 'a', baseUrl: 'https://example.com' };
  const at = new Date(agent.now).toISOString();
  const consent = { id: randomUUID(), policyVersion: 1 as const, approvedAt: at, destination };
  const context = { codemode: true, connectionConsent: { ...consent, bindings: [], authorizations: [] } };
  const earlier = legacySessionCompatibilityKey(context, destination);
  const key = sessionCompatibilityKey(context);
  const { sessionId } = await begin('chat', { compatibilityKey: earlier });
  await agent.turn(sessionId, 'one', ['1']);
  await expect(begin('chat', { compatibilityKey: key })).rejects.toEqual(otherTools);
  await agent.turn(sessionId, 'two', ['2'], { context });
  expect(await begin('chat', { compatibilityKey: key })).toMatchObject({ sessionId, compatibilityKey: key });
  expect((await index()).entries).toMatchObject([{ compatibilityKey: key, legacyCompatibilityKey: earlier }]);
});

test('a first message that never reached a worker does not close the conversation', async () => {
  const { sessionId } = await begin('chat', { compatibilityKey: 'k' });
  await agent.turn(sessionId, 'hello?', [], { unheard: true, status: 'failed' });
  const { revision, messages } = await agent.read();
  expect(messages).toMatchObject([{ role: 'user', text: 'hello?' }]);
  const again = await begin('chat', { expected: sessionId, expectedRevision: revision, compatibilityKey: 'k' });
  expect(again).toMatchObject({ sessionId });
  expect(again).not.toHaveProperty('sessionFile');
});

test('a conversation can be selected unless what was said in it is gone', async () => {
  await expect(agent.sessions.select(agent.id, randomUUID())).rejects.toEqual(
    refused('AGENT_NOT_FOUND', 'Conversation was not found.'),
  );
  const { sessionId } = await begin('chat');
  expect(await agent.sessions.select(agent.id, sessionId)).toBe(sessionId);
  await agent.turn(sessionId, 'one', ['1']);
  await rm(agent.path('sessions', `session_${sessionId}.jsonl`));
  await expect(agent.sessions.select(agent.id, sessionId)).rejects.toEqual(
    refused('AGENT_INVALID', 'Saved context is unavailable; this conversation cannot be resumed.'),
  );
});

test('a damaged index stops everything and is not replaced', async () => {
  await begin('chat');
  await writeFile(agent.path('session-index.json'), '{"version":1,"sel');
  await expect(begin('chat')).rejects.toThrow('is not valid');
  await expect(agent.sessions.list({ agentId: agent.id, query: '', offset: 0, trash: false })).rejects.toThrow();
  expect(await readFile(agent.path('session-index.json'), 'utf8')).toBe('{"version":1,"sel');
});
