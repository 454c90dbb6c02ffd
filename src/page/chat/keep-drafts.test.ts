import { expect, onTestFinished, test, vi } from 'vitest';
import { ChatHost, navigator } from './chat-host.fixture.js';
import { createChats } from './create-chats.js';

test('what was being written is there again in a new window of the same workspace', async () => {
  const stored = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => {
      if (value.includes('too long')) throw new Error('The storage is full.');
      stored.set(key, value);
    },
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  const host = new ChatHost();
  const open = (workspace: string | null = null) => {
    const chats = createChats(host.api, () => ({ ready: true }));
    chats.keepDrafts(workspace);
    return chats;
  };
  const first = open();
  first.setDraft('a', 'Half a sen');
  first.setDraft('b', 'sent');
  first.setDraft('b', '');
  first.setDraft('a', 'Half a sentence');
  first.setDraft('c', 'too long');
  const second = open();
  expect(second.get('a')).toMatchObject({ draft: 'Half a sentence', draftVersion: 1 });
  expect(second.get('b').draft).toBe('');

  second.reconcileSession(navigator.id, 's1', second.contextEpoch);
  second.setDraft(navigator.id, 'For the first one');
  await second.selectConversation(navigator, 's2');
  const third = open();
  expect(third.get(navigator.id).draft).toBe('');
  await third.selectConversation(navigator, 's1');
  expect(third.get(navigator.id).draft).toBe('For the first one');
  expect(open('/other').get('a').draft).toBe('');
});

test('a message that the host has got is no draft in the next window, however soon that opens', async () => {
  const stored = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  const host = new ChatHost();
  const { id } = navigator;
  const asked = (...texts: string[]) =>
    host.save(
      id,
      's1',
      texts.map((text, n) => ({ id: `m${n}`, role: 'user', text })),
    );
  const open = () => {
    const chats = createChats(host.api, () => ({ ready: true }));
    chats.keepDrafts(null);
    return chats;
  };
  asked('Go on');
  host.answers['execution.start'] = () => new Promise(() => {}); // the window closes before the answer
  void open().send(navigator, 'Go on');
  await vi.waitFor(() => expect(host.count('execution.start')).toBe(1));

  const unheard = open();
  await unheard.restoreConversation(navigator);
  expect(unheard.get(id).draft).toBe('Go on');
  asked('Go on', 'Go on');
  const heard = open();
  await heard.restoreConversation(navigator);
  expect(heard.get(id).draft).toBe('');
});
