import { expect, onTestFinished, test, vi } from 'vitest';
import { FakeHost } from '../shared/fake-bridge.js';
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
  const host = new FakeHost();
  const open = async () => {
    const chats = createChats(host.api, () => ({ ready: true }));
    await new Promise((resolve) => setTimeout(resolve));
    return chats;
  };
  const first = await open();
  first.setDraft('a', 'Half a sen');
  first.setDraft('b', 'sent');
  first.setDraft('b', '');
  first.setDraft('a', 'Half a sentence');
  first.setDraft('c', 'too long');
  const second = await open();
  expect(second.get('a')).toMatchObject({ draft: 'Half a sentence', draftVersion: 1 });
  expect(second.get('b').draft).toBe('');
  host.settings = { ...host.settings, workspaceDirectory: '/other' };
  expect((await open()).get('a').draft).toBe('');
});
