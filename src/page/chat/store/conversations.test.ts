import { describe, expect, test } from 'vitest';
import { refusal } from '../../shared/bridge.fixture.js';
import { navigator } from '../chat-host.fixture.js';
import { held, openChats } from './chats.fixture.js';

const { id } = navigator;
const image = { name: 'a.gif', mimeType: 'image/gif', data: btoa('GIF89a') } as const;
const question = (text: string) => ({ id: `u-${text}`, role: 'user', text }) as const;

/** Holds back the next answer to `sessions.read`; the ones after it come at once. */
function holdRead({ answers }: ReturnType<typeof openChats>['host']) {
  const read = answers['sessions.read'];
  const gate = held<void>();
  answers['sessions.read'] = async (input) => {
    answers['sessions.read'] = read;
    const answer = read?.(input);
    await gate.answer;
    return answer ?? refusal('INTERNAL_ERROR', 'sessions.read');
  };
  return gate;
}

describe('loading', () => {
  test('a conversation of 5,000 messages opens at its end, costs little to follow, and goes back to its beginning', async () => {
    const { host, chats, chat, texts, settle } = openChats();
    const all = Array.from({ length: 5_000 }, (_, index) => question(`${index}`));
    host.save(id, 's1', all);
    const shown = [chat().messages];
    const end = chats.chat(id).subscribe(() => void shown.push(chat().messages));
    const [isLoaded] = await Promise.all([chats.restoreConversation(navigator), settle()]);
    end();
    expect(isLoaded).toBe(true);
    const early = shown.find(({ length }) => length > 0) ?? [];
    expect([early.length, early.at(-1)]).toEqual([31, chat().messages.at(-1)]);
    expect(early.every((message) => chat().messages.includes(message))).toBe(true);
    expect(texts()).toEqual(all.slice(-500).map(({ text }) => text));
    expect(chat()).toMatchObject({ hasEarlier: true, historyIncomplete: false });
    const cost = host.requests.length;
    expect(cost).toBeLessThan(570);

    const { messages } = chat();
    await chats.restoreConversation(navigator, true);
    expect(host.requests.length - cost).toBe(1);
    host.save(id, 's1', [...all, question('new')]);
    await Promise.all([chats.restoreConversation(navigator, true), settle()]);
    expect(host.requests.length - cost).toBeLessThan(15); // what was read before still holds
    expect(chat().messages.slice(0, -1)).toEqual(messages);
    expect(chat().messages.every((message, index) => index === 500 || message === messages[index])).toBe(true);

    const goBack = () => Promise.all([chats.loadEarlier(navigator, (draw) => draw()), settle()]);
    await goBack();
    expect(chat().messages.length).toBeGreaterThan(990);
    host.save(id, 's1', [...all, question('new'), question('newer')]); // while the reader is up there
    while (chat().hasEarlier) await goBack();
    await Promise.all([chats.restoreConversation(navigator, true), settle()]);
    expect(texts()).toEqual([...all.map(({ text }) => text), 'new', 'newer']);
    expect(chat().hasEarlier).toBe(false);
  });

  test('every caller shares the load in flight', async () => {
    const { host, chats, settle } = openChats();
    host.save(id, 's1', [question('Hello')]);
    const gate = holdRead(host);
    const loads = [chats.restoreConversation(navigator), chats.restoreConversation(navigator, true)];
    gate.release();
    await settle();
    expect(await Promise.all(loads)).toEqual([true, true]);
    expect(host.count('sessions.read')).toBe(2); // the only page, and the last look
  });

  test('what the host has not saved stays, and is said to be incomplete', async () => {
    const { host, chats, chat, texts, settle } = openChats();
    void chats.send(navigator, 'Hello');
    await settle();
    host.say({ type: 'text', messageId: 'm1', delta: 'Hi.' });
    host.session(id).id = null;
    host.end('completed');
    await settle();
    expect(texts()).toEqual(['Hello', 'Hi.']);
    expect(chat()).toMatchObject({ historyStatus: 'loaded', historyIncomplete: true });
  });

  test('one that a turn has overtaken changes nothing, and is to be repeated even when that turn is refused', async () => {
    const { host, chats, chat, texts, settle } = openChats();
    host.save(id, 's1', [question('Old')]);
    const gates = { load: holdRead(host), start: held<void>() };
    const load = chats.restoreConversation(navigator);
    host.answers['execution.start'] = () =>
      gates.start.answer.then(() => refusal('MODEL_UNAVAILABLE', 'execution.start'));
    void chats.send(navigator, 'Saved task', 'activation');
    gates.load.release();
    await settle();
    expect(await load).toBe(false);
    expect(texts()).toEqual(['Saved task']);
    gates.start.release();
    await settle();
    expect(chat()).toMatchObject({ status: 'failed', historyStatus: 'unknown', draft: '' });
  });
});

describe('another conversation', () => {
  test('chosen during a load, is the one that is shown', async () => {
    const { host, chats, chat, texts, settle } = openChats();
    host.save(id, 's1', [question('Old')]);
    const gate = holdRead(host);
    const load = chats.restoreConversation(navigator);
    chats.setDraft(id, 'Typed before anything was shown');
    host.answers['sessions.select'] = ({ agentId, sessionId }) => {
      host.save(agentId, sessionId, [question('Chosen')]);
      return { agentId, sessionId };
    };
    const choice = chats.selectConversation(navigator, 's2');
    await settle();
    await choice;
    const cost = host.count('sessions.read');
    gate.release();
    await settle();
    expect(await load).toBe(false);
    expect(host.count('sessions.read')).toBe(cost);
    expect(texts()).toEqual(['Chosen']);
    expect(chat()).toMatchObject({ sessionId: 's2', historyStatus: 'loaded', contextVersion: 1 });
    expect(chat().draft).toBe('Typed before anything was shown');
  });

  test('is left and found again with its draft, also when the host refuses the first attempt', async () => {
    const { host, chats, chat, settle } = openChats();
    host.save(id, 's1', [question('One')]);
    await Promise.all([chats.restoreConversation(navigator), settle()]);
    chats.setDraft(id, 'Half a sen');
    chats.setImages(id, [image]);
    const { 'sessions.select': select } = host.answers;
    host.answers['sessions.select'] = () => refusal('AGENT_NOT_FOUND', 'sessions.select');
    await expect(chats.selectConversation(navigator, 's2')).rejects.toThrow('Agent not found');
    expect(chat()).toMatchObject({ sessionId: 's1', draft: 'Half a sen' });
    host.answers['sessions.select'] = select;
    await Promise.all([chats.selectConversation(navigator, 's2'), settle()]);
    expect(chat()).toMatchObject({ sessionId: 's2', draft: '', draftImages: [], messages: [], contextVersion: 1 });
    await Promise.all([chats.selectConversation(navigator, 's1'), settle()]);
    expect(chat()).toMatchObject({ sessionId: 's1', draft: 'Half a sen', draftImages: [image] });
  });

  test('keeps what is typed in it while another one opens', async () => {
    const { host, chats, chat, settle } = openChats();
    host.save(id, 's1', [question('One')]);
    await Promise.all([chats.restoreConversation(navigator), settle()]);
    const { 'sessions.select': select } = host.answers;
    const opened = held<void>();
    host.answers['sessions.select'] = async (input) => {
      await opened.answer;
      return select?.(input) ?? refusal('INTERNAL_ERROR', 'sessions.select');
    };
    chats.setDraft(id, 'Half a sen');
    const opening = chats.selectConversation(navigator, 's2');
    chats.setDraft(id, 'Half a sentence');
    opened.release();
    await Promise.all([opening, settle()]);
    expect(chat()).toMatchObject({ sessionId: 's2', draft: '' });
    await Promise.all([chats.selectConversation(navigator, 's1'), settle()]);
    expect(chat().draft).toBe('Half a sentence');
  });

  test('keeps a message that was sent just before another one was chosen', async () => {
    const { host, chats, chat, settle } = openChats();
    host.save(id, 's1', [question('One')]);
    await Promise.all([chats.restoreConversation(navigator), settle()]);
    const gate = holdRead(host);
    void chats.send(navigator, 'For the first one');
    const choice = chats.selectConversation(navigator, 's2');
    await settle();
    gate.release();
    await Promise.all([choice, settle()]);
    expect(chat()).toMatchObject({ sessionId: 's2', draft: '' });
    expect(chats.keptDrafts()).toMatchObject([{ sessionId: 's1', draft: { draft: 'For the first one' } }]);
    await Promise.all([chats.selectConversation(navigator, 's1'), settle()]);
    expect([chat().draft, host.count('execution.start')]).toEqual(['For the first one', 0]);
  });

  test('announced during a turn, waits for its end, and the last announcement counts', async () => {
    const { host, chats, chat, settle } = openChats();
    void chats.send(navigator, 'Hello');
    await settle();
    await expect(chats.selectConversation(navigator, 's3')).rejects.toThrow('Wait for the current reply to finish.');
    chats.setDraft(id, 'Next');
    chats.externalSession(id, 's2');
    chats.externalSession(id, 's3');
    host.save(id, 's3', [question('Elsewhere')]);
    expect(chat()).toMatchObject({ sessionId: 's1', contextVersion: 0 });
    host.end('completed');
    await settle();
    expect(chat()).toMatchObject({
      sessionId: 's3',
      contextVersion: 1,
      draft: 'Next',
      status: 'idle',
      messages: [{ text: 'Elsewhere' }],
    });
  });

  test('in a list of agents counts only when nothing has happened since the list was asked for', async () => {
    const { host, chats, chat, settle } = openChats();
    host.save(id, 's1', [question('One')]);
    await Promise.all([chats.restoreConversation(navigator), settle()]);
    chats.setDraft(id, 'Next');
    const before = chats.contextEpoch;
    chats.externalSession('another', 's9');
    chats.reconcileSession(id, null, before);
    expect(chat()).toMatchObject({ sessionId: 's1', historyStatus: 'loaded' });
    chats.reconcileSession(id, null, chats.contextEpoch);
    expect(chat()).toMatchObject({ sessionId: null, historyStatus: 'unknown', messages: [], draft: 'Next' });
    expect(chat().historyResetNotice).toContain('The Agent changed.');
    void chats.send(navigator, 'Next');
    await settle();
    expect(chat()).toMatchObject({ status: 'running', historyResetNotice: null });
  });

  test('begins empty, and only when the host agrees', async () => {
    const { host, chats, chat, settle } = openChats();
    host.save(id, 's1', [question('One')]);
    await Promise.all([chats.restoreConversation(navigator), settle()]);
    chats.setDraft(id, 'Next');
    const { 'agents.newSession': renew } = host.answers;
    host.answers['agents.newSession'] = () => Promise.reject(new Error('channel closed'));
    const refused = chats.newSession(navigator);
    expect(chat()).toMatchObject({ status: 'resetting', progress: 'Starting a new session…' });
    expect(await chats.newSession(navigator)).toBe(false);
    expect(await refused).toBe(false);
    expect(chat()).toMatchObject({ status: 'failed', messages: [{ text: 'One' }], draft: 'Next' });
    expect(chat().error).toBe('Could not start a new session. Your conversation is still here.');
    host.answers['agents.newSession'] = renew;
    expect(await chats.newSession(navigator, true)).toBe(true);
    expect(chat()).toMatchObject({ status: 'idle', messages: [], draft: 'Next', error: null });
    expect(await chats.newSession(navigator)).toBe(true);
    expect(chat().draft).toBe('Next'); // a question is often written before its author sees that it begins something new
    const impatient = chats.newSession(navigator);
    chats.setDraft(id, 'Typed at once');
    expect([await impatient, chat().draft]).toEqual([true, 'Typed at once']);
  });
});
