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
