import { expect, it } from 'vitest';
import { buildSessionProjection } from '../session/projection.js';
import type { Message, StreamFunction, Tool, Usage } from '../types.js';
import { calls, fails, says, scriptedModel, scriptedSession, stream } from './scripted-session.fixture.js';
import { estimateTokens } from './tokens.js';
import { messageText } from './transcript.js';

/** Has room for a request of 1500 tokens, which is 6000 letters. */
const model = { ...scriptedModel, contextWindow: 3000, maxTokens: 1000 };
const counted = (totalTokens: number) => ({ usage: { totalTokens } as Usage });
const read: Tool = {
  name: 'read',
  label: 'Read',
  description: 'Reads',
  parameters: { type: 'object' },
  execute: async () => ({ content: [{ type: 'text', text: 'line '.repeat(4000) }] }),
};
const texts = (messages: readonly Message[] = []) => messages.map((message) => messageText(message).slice(0, 40));

it('has older turns summarised near the limit of the model, while the person still sees them all', async () => {
  const answers = [says('First.'), says('Second.', counted(1501)), says('We talked.'), says('Third.'), says('Fourth.')];
  const { session, requests, manager } = scriptedSession(answers, { model });
  const long = (text: string) => `${text} ${'x'.repeat(2000)}`;
  for (const text of ['one', 'two', 'three', 'four']) await session.prompt(long(text));

  expect(requests[2]).toMatchObject({
    tools: [],
    messages: [{ content: expect.stringMatching(/User: one.*First\./s) }],
  });
  expect(messageText(requests[3]?.messages[0] as Message)).toContain('We talked.');
  expect(texts(requests[3]?.messages).slice(1)).toEqual([long('three').slice(0, 40)]);
  expect(texts(requests[4]?.messages).slice(-2)).toEqual(['Third.', long('four').slice(0, 40)]);
  const shown = buildSessionProjection(manager.entries).flatMap(({ messages }) => messages);
  expect(shown.map(({ role }) => role)).toEqual(Array(4).fill(['user', 'assistant']).flat());
  expect(manager.entries.filter(({ type }) => type === 'compaction')).toHaveLength(1);
});

it('asks for no longer answer than the window has room for, and summarises only when little is left', async () => {
  const large = { ...scriptedModel, contextWindow: 100_000, maxTokens: 64_000 };
  const answers = [
    says('One.', counted(40_000)),
    says('Two.', counted(70_000)),
    says('Three.', counted(79_990)),
    says('Four.'),
  ];
  const { session, requests } = scriptedSession(answers, { model: large });
  for (const text of ['one', 'two', 'three', 'x'.repeat(80_000)]) await session.prompt(text);
  expect(requests.map(({ maxTokens }) => maxTokens && Math.round(maxTokens / 1000))).toEqual([
    undefined,
    undefined,
    30,
    undefined,
    undefined,
  ]);
  expect(requests[3]?.systemPrompt).toMatch(/^You keep the memory of a conversation/);
});

it('leaves room for all that a stopped answer has said, of which the provider has told only the beginning', async () => {
  const large = { ...scriptedModel, contextWindow: 100_000, maxTokens: 64_000 };
  const stopped = says('word '.repeat(48_000), { stopReason: 'aborted', ...counted(100) });
  const { session, requests } = scriptedSession([stopped, says()], { model: large });
  for (const text of ['one', 'two']) await session.prompt(text);
  expect(Math.round((requests[1]?.maxTokens ?? 0) / 1000)).toBe(40);
});

it('tells a model that it has asked for too much at once, and gives up when it does so again and again', async () => {
  const greedy: StreamFunction = (asked, { messages, tools }) => {
    if (tools.length === 0) return stream(asked, says('Much was read.'));
    const full = fails('429 Request too large', { contextOverflow: true });
    return stream(asked, messages.at(-1)?.role === 'toolResult' ? full : calls('read'));
  };
  const { session, requests } = scriptedSession(Array(99).fill(greedy), { tools: [read] });
  expect(await session.prompt('Read it all')).toBe('error');
  expect(messageText(requests.at(-1)?.messages[0] as Message)).toContain('Ask for less at once.');
});

it('goes on with a model that may be sent far less at once than the one before', async () => {
  let most = 1_000_000;
  const strict: StreamFunction = (asked, { messages }) =>
    stream(
      asked,
      messages.map(messageText).join('').length > most
        ? fails('429 Request too large', { contextOverflow: true })
        : says('Well.'),
    );
  const { session } = scriptedSession(Array(99).fill(strict));
  for (let turn = 0; turn < 40; turn++) await session.prompt('word '.repeat(2000));
  most = 60_000;
  expect(await session.prompt('And now?')).toBe('stop');
});

it('reads one long file after the other, though two of them never fit', async () => {
  const sizes = [9000, 8000, 7000, 6000, 5500, 5200];
  const file: Tool = {
    ...read,
    execute: async () => ({ content: [{ type: 'text', text: 'line '.repeat(sizes.shift() ?? 0) }] }),
  };
  const reader: StreamFunction = (asked, { messages, tools }) => {
    if (tools.length === 0) return stream(asked, says('Much was read.'));
    const isFull = messages.reduce((sum, message) => sum + estimateTokens(message), 0) > 12_000;
    if (isFull) return stream(asked, fails('429 Request too large', { contextOverflow: true }));
    return stream(asked, sizes.length > 0 ? calls('read') : says('Done.'));
  };
  const { session } = scriptedSession(Array(99).fill(reader), { tools: [file] });
  expect(await session.prompt('Read them all')).toBe('stop');
});

it('works on for long without losing the request, and never parts a result from its call', async () => {
  let steps = 0;
  const worker: StreamFunction = (asked, { tools }) => {
    if (tools.length === 0) return stream(asked, says('Much was read.'));
    return stream(asked, steps++ < 20 ? calls('read') : says('Done.'));
  };
  const { session, requests } = scriptedSession(Array(99).fill(worker), { model, tools: [read] });
  expect(await session.prompt('Count the lines of all files')).toBe('stop');

  const turns = requests.filter(({ tools }) => tools.length > 0);
  expect(turns).toHaveLength(21);
  expect(requests.length).toBeGreaterThan(24);
  for (const { messages } of turns.slice(1)) expect(messages.at(-1)?.role).toBe('toolResult');
  for (const { messages } of turns) {
    expect(messages.map(messageText).join()).toContain('Count the lines of all files');
    expect(messages.reduce((sum, message) => sum + estimateTokens(message), 0)).toBeLessThan(1500);
    const called = messages.flatMap((message) =>
      message.role === 'assistant' ? message.content.map((part) => part.type === 'toolCall' && part.id) : [],
    );
    const answered = messages.flatMap((message) => (message.role === 'toolResult' ? [message.toolCallId] : []));
    expect(answered).toEqual(called);
  }
});
