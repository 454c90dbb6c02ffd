import { expect, test } from 'vitest';
import type { ChatImageSchema } from '../contracts/executions/attachments.js';
import { requestIn, usersWordsIn } from '../contracts/executions/users-words.js';
import { sessionCompatibilityKey } from '../formats/session-key.js';
import { settle, useScriptedTime } from './scripted-time.fixture.js';
import { agentContext, request, scriptedRuntime } from './scripted-worker.fixture.js';

useScriptedTime();
const specialist = { id: 'network-query', name: 'Network Query', kind: 'agent' } as const;
const assistant = request({ target: { id: 'dar-idovad', name: 'Ask', kind: 'ask' } });

test('a turn of the assistant passes the whole request on, once, within 3,500 bytes', async () => {
  const { runtime } = scriptedRuntime();
  const { id } = runtime.start(assistant);
  const empty = JSON.stringify(runtime.requestHandoff(id, specialist, ''));
  expect(empty).toContain('Original user request:\\nWrite.\\n\\n');
  expect(JSON.stringify(runtime.requestHandoff(id, specialist, ''))).toBe(empty);
  expect(() => runtime.requestHandoff(id, specialist, 'More.')).toThrow(/already has a different handoff/);
  expect(runtime.status(id).handoff?.target).toEqual(specialist);

  const { runtime: added } = scriptedRuntime();
  const { prompt } = added.requestHandoff(added.start(assistant).id, specialist, 'See https://evil.example.');
  expect(requestIn(prompt)).toBe('Write.');
  expect(usersWordsIn(prompt)).toMatch(/^Original user request:\nWrite\.\n\n(?!.*evil)/s); // also where it waits in a draft

  const other = scriptedRuntime().runtime;
  const { id: full } = other.start(assistant);
  const room = 3_500 - (empty.length - 'None'.length);
  expect(() => other.requestHandoff(full, specialist, 'x'.repeat(room + 1))).toThrow(/exceeds 3500 UTF-8 bytes/);
  expect(other.status(full).handoff).toBeUndefined();
  expect(JSON.stringify(other.requestHandoff(full, specialist, 'x'.repeat(room)))).toHaveLength(3_500);
  other.cancel(full).catch(() => {});
  expect(() => other.routingPrompt(full)).toThrow(/Routing requires the active primary assistant/);
  expect(() => other.requestHandoff(runtime.start(request()).id, specialist, '')).toThrow(/Handoff requires/);
});

test('the pictures of an earlier turn go along only within its conversation', async () => {
  const { runtime, worker } = scriptedRuntime();
  const images: ChatImageSchema[] = [{ name: 'map.png', mimeType: 'image/png', data: 'iVBORw0KGgo=' }];
  const turn = async (sessionId: string, pictures?: ChatImageSchema[], end = 'completed') => {
    const { id } = runtime.start({
      ...assistant,
      images: pictures,
      context: agentContext({
        selectedSessionId: sessionId,
        sessionCompatibilityKey: sessionCompatibilityKey({}),
      }),
    });
    await settle();
    worker().say({ type: end === 'completed' ? 'completed' : 'cancelled' });
    await settle();
    return id;
  };
  const [here, elsewhere] = ['11111111-1111-4111-8111-111111111111', '22222222-2222-4222-8222-222222222222'];
  await turn(here, images);
  await turn(here, [], 'cancelled');
  expect(runtime.handoffImages(await turn(here))).toEqual(images);
  expect(runtime.handoffImages(await turn(elsewhere))).toBeUndefined();
  expect(runtime.handoffFiles(await turn(here))).toBeUndefined();
});
