import { appendFileSync, mkdtempSync, readdirSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { estimateTokens } from '../agent/tokens.js';
import type { Message } from '../types.js';
import { type MessageEntry, parseSessionEntries } from './entries.js';
import { SessionManager } from './manager.js';
import { sideFolder } from './side-files.js';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'session-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

const said = (text: string): Message => ({ role: 'user', content: text, timestamp: 1 });
const fileOf = (id: string) => join(folder, readdirSync(folder).find((name) => name.endsWith(`_${id}.jsonl`)) ?? '');
const messagesOf = ({ entries }: SessionManager) =>
  entries.filter((entry): entry is MessageEntry => entry.type === 'message').map(({ message }) => message);

describe('a conversation file', () => {
  it('begins with its id, and is continued rather than begun twice', () => {
    const id = '0b6f4c1e-1111-4222-8333-444455556666';
    const first = SessionManager.create('/', folder, { id });
    expect(parseSessionEntries(readFileSync(fileOf(id), 'utf8'))).toMatchObject([{ type: 'session', id }]);
    first.append({ type: 'message', message: said('Hi') });
    const second = SessionManager.create('/', folder, { id });
    expect(second.getSessionId()).toBe(id);
    expect(messagesOf(second)).toEqual([said('Hi')]);
    expect(readdirSync(folder).filter((name) => name.endsWith('.jsonl'))).toHaveLength(1);
  });

  it('gives back the very text of every content', () => {
    const manager = SessionManager.create('/', folder);
    const args = JSON.parse('{"b":1,"10":-0.5e-7,"__proto__":{"a":null},"line":"\\u2028\\ud83d","list":[null,1e21]}');
    const content = [{ type: 'toolCall', id: '1', name: 'probe', arguments: { ...args, gone: undefined } }];
    manager.append({ type: 'message', message: { role: 'assistant', content } as Message });
    const [message] = messagesOf(SessionManager.open(fileOf(manager.getSessionId())));
    expect(JSON.stringify(message?.content)).toBe(JSON.stringify(content));
  });

  it.each(['{"type":"message"}', '{"type":"session","id":"../elsewhere"}', ''])(
    'is refused and left alone when it begins with %s',
    (head) => {
      const path = join(folder, 'a_b.jsonl');
      writeFileSync(path, `${head}\n{"torn`);
      expect(() => SessionManager.open(path)).toThrow('does not begin like a conversation');
      expect(readFileSync(path, 'utf8')).toBe(`${head}\n{"torn`);
    },
  );

  it('does not change between runs for what a request has cost', () => {
    const manager = SessionManager.create('/', folder);
    const path = fileOf(manager.getSessionId());
    const before = readFileSync(path, 'utf8');
    const usage = { input: 1, output: 1, cacheRead: 0, cacheWrite: 0, totalTokens: 2, cost: { total: 1 } } as never;
    manager.append({ type: 'usage', kind: 'cache_warm', provider: 'openai', model: 'scripted', usage });
    expect(readFileSync(path, 'utf8')).toBe(before);
    manager.append({ type: 'message', message: said('Hi') });
    expect(SessionManager.open(path).entries).toEqual(manager.entries);
  });
});

describe('the end of a file, when a process was killed', () => {
  const begin = (manager: SessionManager, message: Message) => {
    manager.begin(message);
    manager.append({ type: 'message', message });
  };

  it.each<[string, (path: string) => void]>([
    ['in the middle of a line', (path) => truncateSync(path, readFileSync(path).length - 9)],
    ['before the line feed', (path) => truncateSync(path, readFileSync(path).length - 1)],
    ['before the line', (path) => truncateSync(path, readFileSync(path).lastIndexOf('\n', -2) + 1)],
    ['in an entry that followed', (path) => appendFileSync(path, '{"type":"custom","id"')],
    ['and the disk was left with zeros', (path) => appendFileSync(path, '\0'.repeat(9))],
  ])('is mended: %s', (_name, damage) => {
    const manager = SessionManager.create('/', folder);
    const path = fileOf(manager.getSessionId());
    begin(manager, said('One'));
    begin(manager, said('Two'));
    damage(path);
    const next = SessionManager.open(path);
    expect(messagesOf(next)).toEqual([said('One'), said('Two')]);
    begin(next, said('Three'));
    expect(messagesOf(SessionManager.open(path))).toEqual([said('One'), said('Two'), said('Three')]);
    const lines = readFileSync(path, 'utf8').trimEnd().split('\n');
    expect(lines.map((line) => JSON.parse(line).type)).toEqual(['session', 'message', 'message', 'message']);
  });
});

it('completes what somebody has edited by hand', () => {
  const path = join(folder, 'session_edited.jsonl');
  const lines = [
    { type: 'session', id: 'edited' },
    { role: 'user', content: [{ type: 'text', text: 'Hi' }, null, { type: 'text' }] },
    { role: 'assistant', content: [{ type: 'text', text: 'Hello' }], stopReason: 'stop' },
    { role: 'toolResult', toolCallId: '1', content: 'Done.' },
  ].map((line, at) => ('role' in line ? { type: 'message', id: `${at}`, parentId: null, message: line } : line));
  writeFileSync(path, lines.map((line) => `${JSON.stringify(line)}\n`).join(''));
  const manager = SessionManager.open(path);
  expect(messagesOf(manager)).toMatchObject([
    { content: [{ type: 'text', text: 'Hi' }] },
    { content: [{ text: 'Hello' }], usage: { totalTokens: 0, cost: { total: 0 } } },
    { content: [{ type: 'text', text: 'Done.' }] },
  ]);

  manager.append({ type: 'message', message: said('More') });
  expect(manager.isCurrent).toBe(true);
  writeFileSync(path, readFileSync(path, 'utf8').replace('Hello', 'Howdy'));
  manager.append({ type: 'message', message: said('And more') });
  expect(manager.isCurrent).toBe(false);
});

it('keeps long results beside the conversation, and a beginning in it', async () => {
  const manager = SessionManager.create('/', folder);
  const text = `${'😀 line\n'.repeat(10_000)}the end`;
  const whole = [
    { type: 'text' as const, text },
    { type: 'text' as const, text: 'Short.' },
  ];
  const content = await manager.keepResult(whole);
  const result: Message = {
    role: 'toolResult',
    toolCallId: '1',
    toolName: 'read',
    content,
    isError: false,
    timestamp: 1,
  };
  manager.append({ type: 'message', message: result });
  expect(readFileSync(fileOf(manager.getSessionId())).length).toBeLessThan(5000);
  const next = SessionManager.open(fileOf(manager.getSessionId()));
  const [saved] = messagesOf(next);
  expect((await next.load([result]))[0]?.content).toEqual(whole);
  expect(saved && estimateTokens(saved)).toBe(estimateTokens({ ...result, content: whole }));

  rmSync(sideFolder(folder, manager.getSessionId()), { recursive: true });
  expect((await SessionManager.open(fileOf(manager.getSessionId())).load([result]))[0]?.content[0]).toMatchObject({
    text: expect.stringMatching(/^😀 line.*more char/s),
  });
});

it('keeps pictures beside the conversation and gives them back', async () => {
  const manager = SessionManager.create('/', folder);
  const data = Buffer.from('not really a picture').toString('base64');
  const image = { type: 'image' as const, data, mimeType: 'image/png' };
  const content = await manager.keepPictures([{ type: 'text', text: 'Look' }, image, image]);
  manager.append({ type: 'message', message: { role: 'user', content, timestamp: 1 } });

  const path = fileOf(manager.getSessionId());
  expect(readFileSync(path, 'utf8')).not.toContain(data);
  const next = SessionManager.open(path);
  expect(messagesOf(next)).toEqual(messagesOf(manager));
  expect((await next.load(messagesOf(next)))[0]?.content).toEqual([{ type: 'text', text: 'Look' }, image, image]);

  rmSync(sideFolder(folder, manager.getSessionId()), { recursive: true });
  const [without] = await next.load(messagesOf(next));
  expect(without?.content[1]).toMatchObject({ type: 'text', text: expect.stringContaining('deleted') });
});
