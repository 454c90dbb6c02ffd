import { describe, expect, test } from 'vitest';
import type { ExecutionOutcomeSchema } from '../../../contracts/executions/execution-outcome.js';
import { refusal } from '../../shared/bridge.fixture.js';
import { ask } from '../../shared/chat-target.js';
import { navigator } from '../chat-host.fixture.js';
import { held, openChats } from './chats.fixture.js';

const { id } = navigator;
const image = { name: 'a.gif', mimeType: 'image/gif', data: btoa('GIF89a') } as const;
const words = (delta: string, messageId = 'm1') => ({ type: 'text', messageId, delta }) as const;

describe('a turn', () => {
  test('goes from the first word to the saved answer', async () => {
    const { host, chats, chat, texts, settle } = openChats();
    chats.setDraft(id, 'Hello');
    const sent = chats.send(navigator, 'Hello');
    await settle();
    expect(chat()).toMatchObject({ status: 'running', draft: '', messages: [{ text: 'Hello' }, { text: '' }] });
    host.say(words('Hi '));
    host.say(words('there'));
    await settle();
    expect(texts()).toEqual(['Hello', 'Hi there']);
    host.save(id, 's1', [
      { id: 'u1', role: 'user', text: 'Hello', executionId: 'e1' },
      { id: 'm1', text: 'Hi there.', executionId: 'e1', executionStatus: 'succeeded', resultOwner: true },
    ]);
    host.end('completed');
    await settle();
    await sent;
    expect(texts()).toEqual(['Hello', 'Hi there.']);
    expect(chat()).toMatchObject({ status: 'idle', sessionId: 's1', historyStatus: 'loaded', contextVersion: 0 });
  });

  test('of two messages at once one is sent, and the other comes back before what was typed since', async () => {
    const { host, chats, chat, settle } = openChats();
    void chats.send(navigator, 'One');
    void chats.send(navigator, 'Two');
    chats.syncComposerDraft(id, 'Three');
    await settle();
    expect(host.count('execution.start')).toBe(1);
    expect(chat()).toMatchObject({ draft: 'Two\n\nThree', draftVersion: 1, messages: [{ text: 'One' }, {}] });
  });

  test('a refusal loses nothing, even when the composer empties itself only after it has called', async () => {
    const { host, chats, chat, settle } = openChats();
    host.answers['sessions.read'] = () => refusal('AGENT_INVALID', 'sessions.read');
    for (const isReady of [true, false]) {
      chats.transport.readiness = () => ({ ready: isReady });
      chats.setDraft(id, 'One');
      void chats.send(navigator, 'One');
      queueMicrotask(() => chats.syncComposerDraft(id, ''));
      await settle();
      expect(chat()).toMatchObject({ draft: 'One', historyStatus: 'failed', status: 'idle', messages: [] });
    }
  });

  test('what the host refuses comes back with its attachments', async () => {
    const { host, chats, chat, settle } = openChats();
    host.answers['execution.start'] = () => refusal('MODEL_UNAVAILABLE', 'execution.start');
    chats.setImages(id, [image]);
    await Promise.all([chats.send(navigator, 'Look'), settle()]);
    expect(chat()).toMatchObject({ status: 'failed', draft: 'Look', draftImages: [image], messages: [] });
    expect(chat().error).toContain('not available');
  });

  test('a message to an agent at other work waits for it, and is never lost meanwhile', async () => {
    const { host, chats, chat, texts, settle } = openChats();
    const start = host.answers['execution.start'];
    host.answers['execution.start'] = () => refusal('EXECUTION_BUSY', 'execution.start');
    let kept = chats.keptDrafts();
    chats.watchDrafts(() => {
      kept = chats.keptDrafts();
    });
    void chats.send(navigator, 'Hello');
    await settle(2_000);
    expect(chat()).toMatchObject({ status: 'running', draft: '', error: null });
    expect(kept).toMatchObject([{ agentId: id, draft: { draft: 'Hello' } }]); // for the next window
    chats.stop(id);
    await settle(2_000);
    expect(chat()).toMatchObject({ status: 'idle', draft: 'Hello', messages: [] });

    void chats.send(navigator, 'Hello');
    await settle(2_000);
    Object.assign(host.answers, { 'execution.start': start });
    await settle(2_000);
    host.say(words('Hi.'));
    await settle();
    expect(texts()).toEqual(['Hello', 'Hi.']);
    expect(kept).toEqual([]);
  });

  test('a message outlives the window while its conversation is still being read', async () => {
    const { host, chats, settle, texts } = openChats();
    const gate = held<void>();
    const read = host.answers['sessions.read'];
    host.answers['sessions.read'] = (input) =>
      gate.answer.then(() => read?.(input) ?? refusal('INTERNAL_ERROR', 'sessions.read'));
    void chats.send(navigator, 'Hello');
    await settle();
    expect(chats.keptDrafts()).toMatchObject([{ agentId: id, draft: { draft: 'Hello' } }]);
    gate.release();
    await settle();
    expect([texts()[0], chats.keptDrafts()]).toEqual(['Hello', []]);
  });

  test('a message that the conversation has is no draft, although its files come back later', async () => {
    const { host, chats, chat } = openChats();
    host.save(id, 's1', [{ id: 'm1', role: 'user', text: 'Hello' }]);
    await chats.restoreConversation(navigator);
    const draft = { draft: 'Hello', draftImages: [image], draftFiles: [] };
    chats.returnDraft({ agentId: id, draft, sent: { text: 'Hello', after: undefined } });
    expect(chat()).toMatchObject({ draft: '', draftImages: [] });
  });

  test('stopped before it was accepted, it is cancelled once, and writes no more', async () => {
    const { host, chats, chat, texts, settle } = openChats();
    const start = host.answers['execution.start'];
    const gate = held<void>();
    host.answers['execution.start'] = (input) =>
      gate.answer.then(() => start?.(input) ?? refusal('INTERNAL_ERROR', 'execution.start'));
    void chats.send(navigator, 'Hello');
    await settle();
    chats.stop(id);
    chats.stop(id);
    expect(host.count('execution.cancel')).toBe(0);
    gate.release();
    await settle();
    chats.stop(id);
    expect(host.count('execution.cancel')).toBe(1);
    host.say(words('too late'));
    host.end('cancelled');
    await settle();
    expect(chat().status).toBe('stopped');
    expect(texts()).toEqual(['Hello', '']);

    void chats.send(navigator, 'Again');
    await settle();
    chats.stop(id);
    host.say({ type: 'failed', code: 'EXECUTION_FAILED', message: 'No luck.' });
    await settle();
    expect(chat().error).toContain('Could not confirm that the execution stopped.');
  });

  test('events that overtake the answer to the start are not lost, and those of others do not count', async () => {
    const { host, chats, texts, settle } = openChats();
    const start = host.answers['execution.start'];
    host.answers['execution.start'] = async (input) => {
      const answer = await start?.(input);
      host.say(words('early'));
      host.say(words('of another'), 'e9');
      await new Promise((resolve) => setTimeout(resolve, 5));
      return answer ?? refusal('INTERNAL_ERROR', 'execution.start');
    };
    void chats.send(navigator, 'Hello');
    await settle();
    expect(texts()).toEqual(['Hello', 'early']);
  });

  test('a last event that gets lost is asked for, however much others have to say', async () => {
    const { host, chats, chat, settle } = openChats();
    void chats.send(navigator, 'Hello');
    await settle();
    const chatter = setInterval(() => host.say(words('of another'), 'e9'), 1_000);
    await settle(15_000);
    expect([host.count('execution.status'), chat().status]).toEqual([1, 'running']);
    const outcome = host.outcomes.get('e1');
    if (outcome) host.outcomes.set('e1', { ...outcome, status: 'failed', failure: { code: 'X', message: 'No luck.' } });
    await settle(15_000);
    clearInterval(chatter);
    expect(chat()).toMatchObject({ status: 'failed', error: expect.stringContaining('No luck.') });
  });

  test('goes on when the host has been away, and in a window that was closed meanwhile', async () => {
    const { host, chats, chat, texts, settle } = openChats();
    void chats.send(navigator, 'Hello');
    await settle();
    host.save(id, 's1', [
      { id: 'u1', role: 'user', text: 'Hello', executionId: 'e1', executionStatus: 'running' },
      { id: 'm1', text: 'First.', kind: 'process', executionId: 'e1', executionStatus: 'running', resultOwner: true },
    ]);
    const { 'execution.status': status, 'sessions.read': read } = host.answers;
    const away = () => Promise.reject(new Error('channel closed'));
    Object.assign(host.answers, { 'execution.status': away, 'sessions.read': away });
    await settle(15_000);
    expect(chat()).toMatchObject({ status: 'failed', historyStatus: 'failed' });
    expect(chat().error).toContain('Try again when the connection is available.');

    Object.assign(host.answers, { 'execution.status': status, 'sessions.read': read });
    host.answers['execution.output'] = ({ executionId, cursor }) => {
      if (!cursor) host.say(words('Sec', 'm2')); // the answer has these words already
      const page = { executionId, status: 'running', truncated: false, totalBytes: 9 } as const;
      return cursor
        ? { ...page, text: '.Sec', nextCursor: null, complete: true }
        : { ...page, text: 'First', nextCursor: 'c1', complete: false };
    };
    const other = openChats(host);
    expect(await Promise.all([chats, other.chats].map((each) => each.restoreConversation(navigator, true)))).toEqual([
      true,
      true,
    ]);
    await settle();
    expect(other.texts()).toEqual(['Hello', 'First.', 'Sec']);
    host.say(words('ond.', 'm2'));
    await settle();
    for (const window of [{ chat, texts }, other]) {
      expect(window.chat()).toMatchObject({ status: 'running', error: null });
      expect(window.texts()).toEqual(['Hello', 'First.', 'Second.']);
    }
    other.chats.stop(id);
    expect(host.count('execution.cancel')).toBe(1);
  });

  test('goes on in a window that opens before the agent has heard of it', async () => {
    const { host, chats, chat, texts, settle } = openChats();
    const { id: executionId } = host.run(navigator, 's1');
    const own = { role: 'user', text: 'Look', executionId } as const;
    host.save(id, 's1', [{ ...own, id: 'unheard', kind: 'pending', executionStatus: 'running' }]);
    await Promise.all([chats.restoreConversation(navigator), settle()]);
    expect(chat().status).toBe('running');
    host.say({ type: 'conversation', phase: 'start', message: { ...own, id: 'm1' } });
    host.say({ type: 'text', delta: 'I do.' });
    await settle();
    expect(texts()).toEqual(['Look', 'I do.']);
  });

  test('a run of 600 tool calls keeps its question and its answer', async () => {
    const { host, chats, chat, texts, settle } = openChats();
    void chats.send(navigator, 'Check everything');
    await settle();
    const common = { role: 'assistant', executionId: 'e1' } as const;
    const steps = Array.from({ length: 600 }, (_, index) => ({
      ...common,
      id: `t${index}`,
      text: `File ${index} read`,
      kind: 'process' as const,
      activity: true,
    }));
    const answer = { ...common, id: 'm1', text: 'All is well.', kind: 'reply' as const };
    const request = { ...common, id: 'u1', role: 'user' as const, text: 'Check everything' };
    host.say({ type: 'conversation', phase: 'start', message: request });
    for (const message of [...steps, answer]) host.say({ type: 'conversation', phase: 'end', message });
    await settle();
    const live = chat().messages;
    host.save(
      id,
      's1',
      [request, ...steps, answer].map((message) => ({ ...message, executionStatus: 'succeeded' })),
    );
    host.end('completed');
    await settle();
    expect(chat()).toMatchObject({ historyStatus: 'loaded', hasEarlier: false });
    expect(texts()).toEqual(live.map(({ text }) => text));
    expect(texts()).toHaveLength(602);
  });

  test('the agent hands over to a specialist, whose work both chats follow', async () => {
    const { host, chats, settle } = openChats();
    host.answers['agents.handoff.continue'] = () => host.run(navigator, 's2');
    chats.onHandoff = (executionId, { prompt }) => chats.send(navigator, prompt, 'conversation', executionId);
    chats.setDraft(id, 'mine');
    chats.setConnectionIds(ask.id, ['c1']);
    let isOver = false;
    void chats.send(ask, 'Find the fault').then(() => {
      isOver = true;
    });
    await settle();
    const handoff = { target: { id, name: 'Navigator', kind: 'agent' as const }, prompt: 'Find it' };
    const outcome = host.outcomes.get('e1');
    if (outcome) host.outcomes.set('e1', { ...outcome, handoff });
    host.end('completed');
    await settle();
    host.say(words('Looking'));
    await settle();
    const shown = { id: 'e1', summary: 'Find the fault', status: 'accepted', destination: navigator };
    const result = { status: 'running', text: 'Looking', progress: 'Writing response…', executionId: 'e2' };
    expect(chats.get(ask.id).handoffs).toMatchObject([{ ...shown, result }]);
    expect(chats.get(id)).toMatchObject({ handoffs: [{ ...shown, result }], draft: 'mine', connectionIds: ['c1'] });

    chats.stopHandoff('e1');
    host.say(words(' further'));
    await settle();
    expect(chats.get(ask.id).handoffs[0]?.result).toMatchObject({ status: 'stopping', progress: 'Stopping…' });
    expect(isOver).toBe(false);
    host.end('cancelled');
    await settle();
    expect(isOver).toBe(true);
    expect(chats.get(ask.id).handoffs[0]?.result).toMatchObject({ status: 'cancelled', text: 'Looking' });

    void chats.send(navigator, 'Busy now');
    await settle();
    chats.stopHandoff('e1');
    expect(chats.get(id).status).toBe('running');
    await expect(chats.send(navigator, 'Find it', 'conversation', 'e1')).rejects.toThrow(
      'The specialist could not start.',
    );
  });
});

describe('a window that opens', () => {
  /** The assistant's conversation, whose last execution has ended without a window. */
  function left(outcome: Partial<ExecutionOutcomeSchema>) {
    const opened = openChats();
    const { host } = opened;
    const { id: executionId } = host.run(ask, 's1');
    host.outcomes.set(executionId, { ...(host.outcomes.get(executionId) as ExecutionOutcomeSchema), ...outcome });
    host.save(ask.id, 's1', [{ id: 'm1', role: 'user', text: 'Find the fault', executionId }]);
    host.answers['execution.output'] = (page) =>
      ({ ...page, text: 'Found it.', complete: true, nextCursor: null }) as never;
    return opened;
  }
  const handoff = { target: { id, name: 'Navigator', kind: 'agent' as const }, prompt: 'Find it' };

  test('tells why the last turn has failed', async () => {
    const { chats, settle } = left({ status: 'failed', failure: { code: 'EXECUTION_TIMEOUT', message: '' } });
    await Promise.all([chats.restoreConversation(ask), settle()]);
    const error = expect.stringContaining('within its time limit');
    expect(chats.get(ask.id)).toMatchObject({ status: 'failed', error });
  });

  test('has a specialist begin with what was handed over', async () => {
    const { host, chats, settle } = left({ status: 'succeeded', handoff });
    host.answers['agents.handoff.continue'] = () => host.run(navigator, 's2');
    chats.onHandoff = (executionId, { prompt }) => chats.send(navigator, prompt, 'conversation', executionId);
    await Promise.all([chats.restoreConversation(ask), settle()]);
    expect(host.count('agents.handoff.continue')).toBe(1);
    const result = { status: 'running', executionId: 'e2', text: 'Found it.' };
    expect(chats.get(ask.id).handoffs).toMatchObject([{ id: 'e1', summary: 'Find the fault', result }]);
  });

  test('shows the work of a specialist who has begun, whichever chat is opened first', async () => {
    const { host, chats, settle } = left({ status: 'succeeded', handoff: { ...handoff, executionId: 'e2' } });
    host.run(navigator, 's2');
    host.save(id, 's2', [{ id: 'm2', role: 'user', text: 'Find it', executionId: 'e2', executionStatus: 'running' }]);
    await Promise.all([chats.restoreConversation(navigator), settle()]);
    await Promise.all([chats.restoreConversation(ask), settle()]);
    host.say({ type: 'progress', label: 'Looking', activity: { category: 'read', status: 'running' } });
    await settle();
    const shown = () => chats.get(ask.id).handoffs[0]?.result;
    expect(shown()).toMatchObject({ status: 'running', progress: 'Looking' });
    host.end('completed');
    await settle();
    expect(shown()).toMatchObject({ status: 'succeeded', text: 'Found it.' });
    expect(host.count('agents.handoff.continue')).toBe(0);
  });
});

describe('messages added to a running turn', () => {
  test('take the latest receipt, and are settled when the turn ends', async () => {
    const { host, chats, chat, settle } = openChats();
    expect(await chats.submitMessage(navigator, 'Too early', 'steer')).toBe(false);
    void chats.send(navigator, 'Hello');
    await settle();
    for (const unfit of ['/compact', 'x'.repeat(2_001)]) {
      expect(await chats.submitMessage(navigator, unfit, 'steer')).toBe(false);
    }
    expect(chat().messageError).toContain('Use plain text');

    host.answers['execution.message'] = async ({ text, ...message }) => {
      host.say({ type: 'input', receipt: { ...message, status: 'delivered' } });
      await new Promise((resolve) => setTimeout(resolve, 5)); // the event overtakes the answer
      return { ...message, status: 'queued' };
    };
    const [isTaken] = await Promise.all([chats.submitMessage(navigator, ' Quicker ', 'steer'), settle()]);
    expect(isTaken).toBe(true);
    host.answers['execution.message'] = ({ text, ...message }) => ({ ...message, status: 'queued' });
    await chats.submitMessage(navigator, 'And then?', 'followUp');
    const statuses = () => chat().liveMessages?.map(({ receipt }) => receipt.status);
    expect(statuses()).toEqual(['delivered', 'queued']);
    host.end('completed');
    await settle();
    expect(statuses()).toEqual(['delivered', 'cancelled']);
    const sent = host.requests.filter(({ operation }) => operation === 'execution.message').map(({ input }) => input);
    expect(sent).toHaveLength(3);
    expect(sent[2]).toEqual(sent[1]);
  });
});

test('uses of prompt examples are counted once each, and one that fails stays first in line', async () => {
  const { host, chats, chat, settle } = openChats();
  const uses: string[][] = [];
  let fails = true;
  chats.transport.recordGuidanceUsage = async (_, promptId, usageId) => {
    uses.push([promptId, usageId]);
    if (fails) throw new Error('channel closed');
  };
  const ids: (string | undefined)[] = [];
  for (const promptId of ['first', 'second']) {
    chats.setDraft(id, 'Hello');
    chats.selectGuidance(id, promptId);
    chats.syncComposerDraft(id, ''); // the composer empties itself and keeps the example
    const sent = chats.send(navigator, 'Hello', 'conversation', undefined, {
      onStarted: () => ids.push(chat().messages.at(-1)?.id),
    });
    await settle();
    host.end('completed');
    await settle();
    await sent;
  }
  expect(chat().guidanceUsageError).toContain('Your message was still sent.');
  expect(uses.map(([promptId]) => promptId)).toEqual(['first', 'first']);
  fails = false;
  await Promise.all([chats.retryGuidanceUsage(id), chats.retryGuidanceUsage(id)]);
  expect(uses.slice(2)).toEqual([
    ['first', ids[0]],
    ['second', ids[1]],
  ]);
  expect(chat().guidanceUsageError).toBeNull();
});
