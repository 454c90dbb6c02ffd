import { describe, expect, onTestFinished, test, vi } from 'vitest';
import type { SessionPageSchema } from '../../../contracts/agents/sessions.js';
import { UNLOCK_FIRST } from '../../../contracts/desktop/page-bridge.js';
import type { ExecutionOutcomeSchema } from '../../../contracts/executions/execution-outcome.js';
import { FakeHost, refusal } from '../../shared/bridge.fixture.js';
import { ask, type ChatTarget, create } from '../../shared/chat-target.js';
import type { ChatEvent } from './chat-event.js';
import { createDesktopTransport } from './desktop-transport.js';

const executionId = 'e1';
const outcome = (more: object = {}) =>
  ({ id: executionId, sessionId: 's1', status: 'running', failure: null, ...more }) as ExecutionOutcomeSchema;

function open() {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const host = new FakeHost();
  host.answers['agents.session'] = ({ agentId }) => ({ agentId, sessionId: null });
  host.answers['execution.start'] = () => outcome();
  return { host, transport: createDesktopTransport(host.api, () => ({ ready: true })) };
}

/** Runs a turn and collects what comes of it; a failure is the last item. */
function run({ transport }: ReturnType<typeof open>, target: ChatTarget, more: object = {}) {
  const events: (ChatEvent | string)[] = [];
  const message = { id: 'u1', role: 'user', text: 'Hello' } as const;
  const { signal } = new AbortController();
  const over = (async () => {
    const turn = { target, message, intent: 'conversation', signal, ...more } as const;
    for await (const event of transport.send(turn)) events.push(event);
  })().catch((error: Error) => events.push(error.message));
  return { events, over };
}

describe('a turn', () => {
  test('a text that no agent takes is refused with what to do instead', async () => {
    const chat = open();
    const { events, over } = run(chat, ask, { message: { id: 'u1', role: 'user', text: 'x'.repeat(64_001) } });
    await over;
    expect([events, chat.host.requests]).toEqual([[expect.stringContaining('upload it')], []]);
  });

  test('the words of one frame come as one event, and anything else ends the wait for more', async () => {
    const chat = open();
    const { events } = run(chat, { ...ask, id: 'a' });
    await vi.advanceTimersByTimeAsync(0);
    const say = (delta: string) => chat.host.send('onExecutionEvent', { type: 'text', executionId, delta });
    const written = () =>
      events.flatMap((event) => (typeof event === 'object' && event.type === 'text' ? event.delta : []));
    say('At once');
    await vi.advanceTimersByTimeAsync(0);
    for (const word of ['two ', 'three ', 'four']) {
      say(word);
      await vi.advanceTimersByTimeAsync(5);
    }
    expect(written()).toEqual(['At once']);
    await vi.advanceTimersByTimeAsync(1);
    expect(written()).toEqual(['At once', 'two three four']);
    say('five');
    chat.host.send('onExecutionEvent', { type: 'completed', executionId });
    await vi.advanceTimersByTimeAsync(0);
    expect(written()).toEqual(['At once', 'two three four', 'five']);
    expect(events.at(-1)).toEqual({ type: 'completed' });
  });

  test('what takes long to draw is drawn less often', async () => {
    const chat = open();
    const { events } = run(chat, { ...ask, id: 'a' });
    await vi.advanceTimersByTimeAsync(0);
    const say = (delta: string) => chat.host.send('onExecutionEvent', { type: 'text', executionId, delta });
    const count = () => events.filter((event) => typeof event === 'object' && event.type === 'text').length;
    say('A large table');
    for (let turn = 0; count() === 0 && turn < 100; turn++) await Promise.resolve();
    const clock = performance.now.bind(performance);
    vi.spyOn(performance, 'now').mockImplementation(() => clock() + 100); // spent on drawing it
    await vi.advanceTimersByTimeAsync(0);
    say('and its next row');
    await vi.advanceTimersByTimeAsync(150);
    expect(count()).toBe(1);
    await vi.advanceTimersByTimeAsync(50);
    expect(count()).toBe(2);
  });

  test('the assistant tells to whom it passes the request on', async () => {
    const chat = open();
    const handoff = { target: { id: 'a', name: 'A', kind: 'agent' }, prompt: 'Do it' };
    chat.host.answers['execution.status'] = () => outcome({ status: 'succeeded', handoff });
    const { events, over } = run(chat, ask);
    await vi.advanceTimersByTimeAsync(0);
    chat.host.send('onExecutionEvent', { type: 'completed', executionId });
    await over;
    expect(events.slice(1)).toEqual([{ type: 'handoff', handoff }, { type: 'completed' }]);
  });

  test('an answer that is completed while the application is locked has not failed', async () => {
    const chat = open();
    let isLocked = true;
    chat.host.answers['execution.status'] = () =>
      isLocked ? refusal('INVALID_REQUEST', 'execution.status', UNLOCK_FIRST) : outcome({ status: 'succeeded' });
    const { events, over } = run(chat, ask);
    await vi.advanceTimersByTimeAsync(0);
    chat.host.send('onExecutionEvent', { type: 'completed', executionId });
    await vi.advanceTimersByTimeAsync(3_600_000);
    expect(events).toMatchObject([{ type: 'accepted' }]);
    isLocked = false;
    await vi.advanceTimersByTimeAsync(1_000);
    await over;
    expect(events.at(-1)).toEqual({ type: 'completed' });
  });

  test('a failed creation of an agent still tells what has been done', async () => {
    const chat = open();
    const page = { executionId, status: 'failed', truncated: false, totalBytes: 8 } as const;
    chat.host.answers['execution.output'] = ({ cursor }) =>
      cursor
        ? { ...page, text: 'saved.', nextCursor: null, complete: true }
        : { ...page, text: 'Agent ', nextCursor: 'c1', complete: false };
    const { events, over } = run(chat, create);
    await vi.advanceTimersByTimeAsync(0);
    chat.host.send('onExecutionEvent', { type: 'failed', executionId, code: 'EXECUTION_FAILED', message: 'No luck.' });
    await over;
    expect(events.slice(1)).toEqual([{ type: 'replace-text', text: 'Agent saved.' }, 'No luck.']);
  });

  test('the host learns which conversation the message is meant for', async () => {
    const chat = open();
    const page: SessionPageSchema = {
      sessionId: 's7',
      revision: 'r7',
      messages: [],
      nextOffset: null,
      incomplete: false,
    };
    chat.host.answers['sessions.read'] = () => page;
    const sent = () => chat.host.requests.at(-1)?.input;
    const target = { id: ask.id, name: ask.name, kind: ask.kind };
    run(chat, ask);
    await vi.advanceTimersByTimeAsync(0);
    expect(sent()).toEqual({ target, intent: 'conversation', prompt: 'Hello', expectedSessionId: null });
    await chat.transport.loadConversation(ask);
    run(chat, ask, { intent: 'activation', connectionIds: ['c1'] });
    await vi.advanceTimersByTimeAsync(0);
    const expected = { expectedSessionId: 's7', expectedSessionRevision: 'r7' };
    expect(sent()).toEqual({ target, intent: 'activation', connectionIds: ['c1'], ...expected });
    expect([chat.transport.adoptSession(ask.id, 's1'), chat.transport.adoptSession(ask.id, 's8')]).toEqual([
      false,
      true,
    ]);
  });
});

describe('a conversation', () => {
  const piece = { id: 'a', role: 'assistant', activity: false, resultOwner: false, truncated: false } as const;
  const changed = refusal('AGENT_CONFLICT', 'sessions.read', 'Conversation content changed while loading.');

  test('the pieces of a message are joined', async () => {
    const { host, transport } = open();
    const pieces = [
      { ...piece, text: 'One ', thinking: 'Hm' },
      { ...piece, text: 'two', thinking: '' },
      { ...piece, id: 'b', text: 'three' },
    ];
    host.answers['sessions.read'] = ({ offset = 0 }) => ({
      sessionId: 's1',
      revision: 'r1',
      messages: pieces.slice(offset, offset + 1),
      nextOffset: offset + 1 < pieces.length ? offset + 1 : null,
      incomplete: false,
    });
    const { messages } = await transport.loadConversation(ask);
    expect(messages).toMatchObject([{ text: 'One two', thinking: 'Hm' }, { text: 'three' }]);

    pieces.push(...Array.from({ length: 40 }, () => ({ ...piece, id: 'long', text: '.' })));
    pieces.unshift(...Array.from({ length: 100 }, (_, index) => ({ ...piece, id: `m${index}`, text: '' })));
    const ends: string[] = [];
    const other = createDesktopTransport(host.api, () => ({ ready: true }));
    await other.loadConversation(ask, undefined, (end) => ends.push(end.messages.at(-1)?.text ?? ''));
    expect(ends[0]).toBe('.'.repeat(40));
  });

  test('one that an agent is writing into is read to its end, and what stays as it is only once', async () => {
    const { host, transport } = open();
    const said = Array.from({ length: 60 }, (_, index) => ({ ...piece, id: `m${index}`, text: '' }));
    const settled = said.length;
    const given: number[] = [];
    let requests = 0;
    host.answers['sessions.read'] = ({ offset = 0, expectedRevision }) => {
      if (++requests % 25 === 0 && said.length < 66) said.push({ ...piece, id: `m${said.length}`, text: '' });
      const revision = `r${said.length}`;
      if (expectedRevision && expectedRevision !== revision) return changed;
      given.push(offset);
      const messages = said.slice(offset, offset + 1).map((message) => ({
        ...message,
        executionStatus: offset < settled ? 'succeeded' : 'running',
        resultOwner: offset === said.length - 1, // the latest message counts as the answer
      }));
      const nextOffset = offset + 1 < said.length ? offset + 1 : null;
      return { sessionId: 's1', revision, messages, nextOffset, incomplete: false };
    };
    const { messages } = await transport.loadConversation(ask);
    expect(messages.map(({ id }) => id)).toEqual(said.map(({ id }) => id));
    expect(said).toHaveLength(66);
    expect(given.filter((offset) => offset === 30)).toHaveLength(1);
  });

  test('one that changes is read three times, and a host that does not answer is asked once', async () => {
    const { host, transport } = open();
    let firsts = 0;
    host.answers['sessions.read'] = ({ expectedRevision }) => {
      if (expectedRevision) return changed;
      firsts++;
      return { sessionId: 's1', revision: `r${firsts}`, messages: [], nextOffset: null, incomplete: false };
    };
    await expect(transport.loadConversation(ask)).rejects.toThrow('Conversation content changed while loading.');
    expect(firsts).toBe(3);

    host.answers['sessions.read'] = () => {
      firsts++;
      return new Promise(() => {});
    };
    const load = expect(transport.loadConversation(ask)).rejects.toThrow('Conversation loading timed out. Retry.');
    await vi.advanceTimersByTimeAsync(30_000);
    await load;
    expect(firsts).toBe(4);
  });
});
