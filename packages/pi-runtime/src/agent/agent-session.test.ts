import { setImmediate as nextTurn, setTimeout as sleep } from 'node:timers/promises';
import { afterEach, describe, expect, it, vi } from 'vitest';
import type { Message, StreamEvent, StreamFunction, Tool } from '../types.js';
import type { AgentSessionEvent } from './events.js';
import { calls, fails, type ScriptedAnswer, says, scriptedSession } from './scripted-session.fixture.js';
import { messageText } from './transcript.js';

const tool = (execute: Tool['execute'], parameters: Tool['parameters'] = { type: 'object' }): Tool => ({
  name: 'probe',
  label: 'Probe',
  description: 'Looks',
  parameters,
  execute,
});

const brief = ({ role, ...message }: Message) => `${role}: ${messageText({ role, ...message } as Message)}`;

const step = (event: AgentSessionEvent): string => {
  switch (event.type) {
    case 'message_start':
    case 'message_end':
      return `${event.type} ${event.message.role}`;
    case 'message_update':
      return event.part.type;
    case 'entry_appended':
      return `append ${event.entry.type}`;
    default:
      return event.type;
  }
};

/** An answer that says something and then waits until it's stopped. */
const endless: StreamFunction = async function* (_model, _context, { signal }) {
  yield { type: 'text_delta', index: 0, delta: 'I was about to' };
  await sleep(1e6, undefined, { signal });
};

afterEach(() => void vi.useRealTimers());

describe('a run', () => {
  it('tells each step in the order in which it happens', async () => {
    const thought = { type: 'thinking' as const, thinking: 'Hm.' };
    const call = { type: 'toolCall' as const, id: 'call_0', name: 'probe', arguments: {} };
    const { session, extensions } = scriptedSession(
      [{ content: [thought, call], stopReason: 'toolUse' }, says('Done.')],
      { tools: [tool(async () => ({ content: [] }))] },
    );
    const order: string[] = [];
    session.subscribe((event) => order.push(step(event)));
    for (const name of ['context', 'before_provider_request', 'after_provider_response'] as const) {
      extensions.on(name, async () => {
        await nextTurn();
        order.push(name);
      });
    }

    expect(await session.prompt('Look')).toBe('stop');
    const request = ['context', 'before_provider_request', 'after_provider_response', 'message_start assistant'];
    expect(order).toEqual([
      'agent_start',
      ...['message_start user', 'message_end user', 'append message'],
      ...[...request, 'thinking_start', 'thinking_delta', 'thinking_end', 'message_end assistant', 'append message'],
      ...['tool_execution_start', 'tool_execution_end'],
      ...['message_start toolResult', 'message_end toolResult', 'append message', 'turn_end'],
      ...[...request, 'text_delta', 'message_end assistant', 'append message', 'turn_end'],
    ]);
  });

  it('keeps a message whose listener throws, in front of it what the listener added, and tells of the error', async () => {
    const { session, manager } = scriptedSession([says('Hello.')]);
    const leave = session.subscribe((event) => {
      if (event.type !== 'message_end' || event.message.role !== 'assistant') return;
      leave();
      manager.appendCustomEntry('mark', 1);
      throw new Error('The listener failed.');
    });
    await expect(session.prompt('Hi')).rejects.toThrow('The listener failed.');
    expect(manager.entries.map(({ type }) => type)).toEqual(['message', 'custom', 'message']);
    expect(manager.entries[2]?.parentId).toBe(manager.entries[1]?.id);
    expect(await session.prompt('Again')).toBe('stop');
  });
});

describe('a tool call', () => {
  const numbers = { type: 'object', properties: { n: { type: 'number' }, note: { type: 'string' } }, required: ['n'] };
  const broken = (result: unknown) => tool(async () => result as never);
  const given = tool(async (_id, args) => ({ content: [{ type: 'text', text: JSON.stringify(args) }] }), numbers);

  it.each<[string, Tool, Record<string, unknown>, boolean, RegExp]>([
    ['throws', tool(() => Promise.reject(new Error('No such file.'))), {}, true, /^No such file\.$/],
    [
      'throws at once',
      tool(() => {
        throw new Error('Broken.');
      }),
      {},
      true,
      /^Broken\.$/,
    ],
    ['answers nothing', broken(undefined), {}, true, /not a result/],
    ['answers rubbish', broken({ content: [{ type: 'text' }] }), {}, true, /not a result/],
    ['answers half a character', broken({ content: [{ type: 'text', text: 'a\ud83d' }] }), {}, false, /^a\ufffd$/],
    ['says that it failed', broken({ content: [{ type: 'text', text: 'No.' }], isError: true }), {}, true, /^No\.$/],
    ['is unknown', { ...given, name: 'other' }, { n: 1 }, true, /no tool "probe".*: other\./],
    ['is called without what it needs', given, { note: 'x' }, true, /do not fit.*\n.*number.*\n.* n$/],
    ['is called with text for a number and null for nothing', given, { n: '5', note: null }, false, /^\{"n":5\}$/],
  ])('becomes a result that the model reads when the tool %s', async (_name, probe, args, isError, text) => {
    const { session, requests } = scriptedSession([calls('probe', args), says('I see.')], { tools: [probe] });
    expect(await session.prompt('Look')).toBe('stop');
    const result = requests[1]?.messages.at(-1);
    expect(result).toMatchObject({ role: 'toolResult', isError });
    expect(result && messageText(result)).toMatch(text);
  });

  it('that was cut off is explained to the model, and ends the run when it happens again', async () => {
    const cut: ScriptedAnswer = {
      content: [{ type: 'toolCall', id: 'call_0', name: 'probe', arguments: {}, isCut: true }],
      stopReason: 'toolUse',
    };
    const run = vi.fn();
    const answers = [cut, calls('probe'), cut, cut, says()];
    const { session, requests, events } = scriptedSession(answers, {
      tools: [tool(async () => run() ?? { content: [] })],
    });
    expect(await session.prompt('Write')).toBe('error');
    expect(run).toHaveBeenCalledOnce();
    expect(requests[1]?.messages.at(-1)).toMatchObject({
      isError: true,
      content: [{ text: expect.stringMatching(/limit/) }],
    });
    const reason = expect.stringMatching(/output limit twice .* "probe"/);
    expect(events.at(-1)).toMatchObject({ type: 'turn_end', message: { errorMessage: reason } });
  });

  it('without a JSON object is explained to the model, which gets two chances to mend it', async () => {
    const broken: ScriptedAnswer = {
      content: [{ type: 'toolCall', id: 'call_0', name: 'probe', arguments: {}, unread: '```json' }],
      stopReason: 'toolUse',
    };
    const run = vi.fn(async () => ({ content: [] }));
    const answers = [broken, broken, calls('probe'), broken, broken, broken, says()];
    const { session, requests, events } = scriptedSession(answers, { tools: [tool(run)] });
    expect(await session.prompt('Look')).toBe('error');
    expect(run).toHaveBeenCalledOnce();
    const told = requests[1]?.messages.at(-1);
    expect(told && messageText(told)).toMatch(/one JSON object.*They were: ```json$/);
    expect(events.at(-1)).toMatchObject({
      message: { errorMessage: expect.stringMatching(/"probe" again and again/) },
    });
  });

  it('can be the last word: the work is done when the model has nothing to add', async () => {
    const probe = tool(async () => ({ content: [] }));
    const silent = { content: [] };
    const answers = [calls('probe'), silent, silent, calls('probe'), silent, says('Saved.')];
    const { session, requests, manager } = scriptedSession(answers, { tools: [probe] });
    expect(await session.prompt('Save it')).toBe('stop');
    expect(requests).toHaveLength(3); // most have something when they are asked again
    expect(await session.prompt('And now?')).toBe('stop');
    const said = manager.entries.flatMap((entry) => (entry.type === 'message' ? [brief(entry.message)] : []));
    expect(said.at(-1)).toBe('assistant: Saved.');
  });

  it('gets an id that no other call of the session has', async () => {
    const ids: string[] = [];
    const probe = tool(async (id) => {
      ids.push(id);
      return { content: [] };
    });
    const sealed = { type: 'thinking' as const, thinking: '', meta: { maker: { of: 'call_0' } } };
    const thoughtful = { ...calls('probe'), content: [sealed, ...(calls('probe').content ?? [])] };
    const { session, requests } = scriptedSession([calls('probe'), thoughtful, says()], { tools: [probe] });
    await session.prompt('Look twice');
    expect(new Set(ids).size).toBe(2);
    const last = requests[2]?.messages ?? [];
    const called = last.flatMap((message) => (message.role === 'assistant' ? message.content : []));
    expect(called).toMatchObject([{ id: ids[0] }, { meta: { maker: { of: ids[1] } } }, { id: ids[1] }]);
    expect(last.filter((message) => message.role === 'toolResult')).toMatchObject(
      ids.map((toolCallId) => ({ toolCallId })),
    );
  });
});

it('tells the model of the tools that it has found last, and not of more than providers take', async () => {
  const names = Array.from({ length: 200 }, (_, at) => `deferred_${at}`);
  const search = tool(async (_id, { from }, _signal, session) => {
    session?.show(names.slice(Number(from), Number(from) + 50));
    return { content: [{ type: 'text', text: 'Found.' }] };
  });
  const tools = [search, ...names.map((name) => ({ ...search, name, isDeferred: true }))];
  const searches = [0, 50, 100, 150].map((from) => calls('probe', { from }));
  const { session, requests } = scriptedSession([...searches, says()], { tools });
  await session.prompt('Look for them all');
  const offered = requests.at(-1)?.tools.map(({ name }) => name) ?? [];
  expect(offered).toEqual(expect.arrayContaining(['probe', ...names.slice(150)]));
  expect(offered.length).toBeLessThan(100);
});

describe('a failed request', () => {
  const busy = fails('503 overloaded', { retryable: true });
  const half = { ...says('Half an'), ...fails('terminated', { retryable: true }) };
  const silent: ScriptedAnswer = { content: [{ type: 'thinking', thinking: 'Hm.' }] };
  const full = fails('400 context_length_exceeded', { contextOverflow: true });

  it.each([
    ['is repeated until it succeeds', [...Array(9).fill(busy), says('At last.')], 'stop', 'At last.'],
    ['is given up after the last retry', [...Array(11).fill(busy), says()], 'error', ''],
    ['is not repeated when that cannot help', [fails('401 invalid_api_key'), says()], 'error', ''],
    ['is repeated less often when it costs something', [half, half, half, half, says()], 'error', 'Half an'],
    ['is repeated once when nothing was said', [silent, says('Ah.')], 'stop', 'Ah.'],
    ['is given up when again nothing is said', [silent, silent, says()], 'error', ''],
    ['is shortened once when it was too long', [full, busy, says('Summary.'), says('Now.')], 'stop', 'Now.'],
    ['is given up when it is still too long', [full, says('Summary.'), full, says()], 'error', ''],
    ['is given up when no summary can be had', [full, fails('500')], 'error', ''],
  ])('%s, and leaves one answer', async (_name, answers, outcome, text) => {
    const { session, events, manager } = scriptedSession([...answers], { retries: 10 });
    expect(await session.prompt('Hi')).toBe(outcome);
    expect(events.filter((event) => event.type === 'turn_end')).toHaveLength(1);
    const said = manager.entries.flatMap((entry) => (entry.type === 'message' ? [brief(entry.message)] : []));
    expect(said).toEqual(['user: Hi', `assistant: ${text}`]);
  });

  it('is repeated for some minutes, or when the provider says, and tells when', async () => {
    vi.useFakeTimers({ toFake: ['Date'] }); // a busy computer would shift what is told
    const asks = (seconds: number) => fails('429', { retryable: true, retryAfterMs: seconds * 1000 });
    const waitsFor = async (...answers: ScriptedAnswer[]) => {
      const waits: number[] = [];
      const sleep = async (wait: number) => void waits.push(wait / 1000);
      const { session, events } = scriptedSession(answers, { retries: 10, sleep });
      const start = Date.now();
      await session.prompt('Hi');
      const told = events.flatMap((event) => (event.type === 'retry' ? [(event.at - start) / 1000] : []));
      expect(told.map(Math.round)).toEqual(waits.map(Math.round));
      return waits;
    };
    expect(await waitsFor(asks(65), asks(280))).toEqual([65, 280]);
    expect(await waitsFor(asks(400))).toEqual([]);
    const patience = (await waitsFor(...Array(20).fill(busy))).reduce((sum, wait) => sum + wait);
    expect(patience).toBeGreaterThan(180);
    expect(patience).toBeLessThan(361);
  });

  it.each([
    '400 invalid_request_error: image exceeds 5 MB maximum',
    '500 server_error: image input is not supported - hint: you may need to provide the mmproj',
  ])('is repeated without the pictures that the provider refused, and later ones are shown again: %s', async (said) => {
    const refused = fails(said);
    const { session, requests } = scriptedSession([refused, says('I see none.'), refused, refused, says()]);
    const images = [{ type: 'image' as const, data: 'AAAA', mimeType: 'image/png' }];
    expect(await session.prompt('Look', { images })).toBe('stop');
    expect(await session.prompt('And now?')).toBe('error');
    expect(await session.prompt('This one?', { images })).toBe('stop');
    const shown = requests.map(({ messages }) => JSON.stringify(messages).match(/AAAA/g)?.length ?? 0);
    expect(shown).toEqual([1, 0, 0, 1, 0]);
    expect(JSON.stringify(requests[1]?.messages)).toContain(said); // so that the model can tell why
  });

  it('loses the older half of its pictures at each refusal, and the newest last', async () => {
    const large = fails('413 request_too_large', { contextOverflow: true });
    const { session, requests } = scriptedSession([
      ...[says(), says(), says(), large, says('I see it.')],
      ...[large, large, large, says('None.')],
    ]);
    const image = (data: string) => ({ images: [{ type: 'image' as const, data, mimeType: 'image/png' }] });
    for (const name of ['AAAA', 'BBBB', 'CCCC', 'DDDD', 'EEEE']) await session.prompt('Look', image(name));
    const shown = requests.map(({ messages }) =>
      JSON.stringify(messages)
        .match(/([A-E])\1{3}/g)
        ?.map(([letter]) => letter)
        .join(''),
    );
    expect(shown).toEqual(['A', 'AB', 'ABC', 'ABCD', 'CD', 'CDE', 'DE', 'E', undefined]);
  });

  it('is repeated without the marks of another account', async () => {
    const thought = {
      type: 'thinking' as const,
      thinking: 'Hm.',
      meta: { openai: { reasoningEncryptedContent: 'x' } },
    };
    const refused = fails('400 invalid_encrypted_content: The content could not be verified.');
    const { session, requests } = scriptedSession([
      { content: [thought, { type: 'text', text: 'Yes.' }] },
      refused,
      says(),
    ]);
    await session.prompt('Think');
    expect(await session.prompt('And now?')).toBe('stop');
    expect(requests.map(({ messages }) => JSON.stringify(messages).includes('Encrypted'))).toEqual([
      false,
      true,
      false,
    ]);
  });

  it('is forgotten when it is repeated, and remembered when the user goes on from it', async () => {
    const { session, requests } = scriptedSession([half, { ...half, advice: {} }, says()]);
    await session.prompt('Tell me');
    await session.prompt('Go on');
    expect(requests.map(({ messages }) => messages.map(brief))).toEqual([
      ['user: Tell me'],
      ['user: Tell me'],
      ['user: Tell me', 'assistant: Half an', 'user: Go on'],
    ]);
  });

  it.each<[string, StreamFunction, RegExp]>([
    [
      'throws',
      () => {
        throw new Error('Not allowed.');
      },
      /^Not allowed\.$/,
    ],
    ['ends without an end', async function* (): AsyncGenerator<StreamEvent> {}, /broke off/],
  ])('is told like any other when the stream function %s', async (_name, streamFunction, text) => {
    const { session, events } = scriptedSession([]);
    session.agent.streamFunction = streamFunction;
    expect(await session.prompt('Hi')).toBe('error');
    expect(events.at(-1)).toMatchObject({ type: 'turn_end', message: { errorMessage: expect.stringMatching(text) } });
  });
});

describe('abort', () => {
  it('sends no request when it comes before the first one', async () => {
    const { session, requests, extensions } = scriptedSession([says()]);
    extensions.on('context', () => session.abort());
    expect(await session.prompt('Hi')).toBe('aborted');
    expect(requests).toHaveLength(0);
  });

  it('keeps what was heard of an answer and goes on from there', async () => {
    const { session, requests } = scriptedSession([endless, says()]);
    session.subscribe((event) => event.type === 'message_update' && session.abort());
    expect(await session.prompt('Tell me')).toBe('aborted');
    await session.prompt('Go on');
    expect(requests[1]?.messages.map(brief)).toEqual(['user: Tell me', 'assistant: I was about to', 'user: Go on']);
  });

  it('ends tools, and leaves behind those that do not listen', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    const deaf = tool(() => new Promise(() => setImmediate(() => session.abort())));
    const { session, events } = scriptedSession([calls('probe'), says()], { tools: [deaf] });
    const outcome = session.prompt('Look');
    await vi.waitUntil(() => vi.getTimerCount() > 0);
    vi.runAllTimers();
    expect(await outcome).toBe('aborted');
    expect(events.map(step).slice(-5)).toEqual([
      'tool_execution_end',
      ...['message_start toolResult', 'message_end toolResult', 'append message', 'turn_end'],
    ]);
  });

  it('does not wait for the next retry, and does not touch a later run', async () => {
    const forever = (_wait: number, signal: AbortSignal) => sleep(1e6, undefined, { signal });
    const { session } = scriptedSession([fails('503', { retryable: true }), says()], { sleep: forever });
    session.subscribe((event) => event.type === 'retry' && setImmediate(() => session.abort()));
    expect(await session.prompt('Hi')).toBe('aborted');
    session.abort();
    expect(await session.prompt('Hi')).toBe('stop');
  });
});

describe('what the user says meanwhile', () => {
  it('keeps calls from being run that have not begun', async () => {
    const done: unknown[] = [];
    const probe = tool(async (_id, { n }) => {
      done.push(n);
      if (n === 1) await session.steer('Stop, delete nothing!');
      return { content: [] };
    });
    const call = (n: number) => ({ type: 'toolCall' as const, id: `${n}`, name: 'probe', arguments: { n } });
    const answers = [{ content: [call(0), call(1), call(2), call(3)], stopReason: 'toolUse' as const }, says('Sorry.')];
    const { session, requests } = scriptedSession(answers, { tools: [probe] });
    expect(await session.prompt('Delete all')).toBe('stop');
    expect(done).toEqual([0, 1]);
    const notRun = 'toolResult: Not run: the user has said something first.';
    expect(requests[1]?.messages.slice(-3).map(brief)).toEqual([notRun, notRun, 'user: Stop, delete nothing!']);
  });

  it('is read before the next answer, or when all else is done', async () => {
    const answers = [calls('probe'), says('One.'), says('Two.'), says('Three.')];
    const { session, requests, events } = scriptedSession(answers, { tools: [tool(async () => ({ content: [] }))] });
    const stop = session.subscribe((event) => {
      if (event.type !== 'tool_execution_start') return;
      void session.followUp('then this');
      void session.followUp('and that');
      void session.steer('rather so');
      stop();
    });
    expect(await session.steer('too early')).toBe('rejected');
    await session.prompt('Begin');
    expect(await session.steer('too late')).toBe('rejected');

    expect(requests.map(({ messages }) => messages.at(-1)).map((last) => last && brief(last))).toEqual([
      ...['user: Begin', 'user: rather so', 'user: then this', 'user: and that'],
    ]);
    const queues = events.flatMap((event) => (event.type === 'queue_update' ? [[event.steering, event.followUp]] : []));
    expect(queues.slice(2, 4)).toEqual([
      [['rather so'], ['then this', 'and that']],
      [[], ['then this', 'and that']],
    ]);
  });
});
