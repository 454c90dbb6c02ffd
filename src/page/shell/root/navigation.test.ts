import { beforeEach, expect, test, vi } from 'vitest';
import type { NavigationTarget } from '../../../contracts/desktop/page-bridge.js';
import { FakeHost, fakeAgent } from '../../shared/bridge.fixture.js';
import { ask, create } from '../../shared/chat-target.js';
import { targetOf } from '../../shared/workspace.js';
import { shortcutAgent } from './navigation.js';
import { startRoot } from './root.fixture.js';

const storage = new Map<string, string>();

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: vi.fn((key: string, value: string) => void storage.set(key, value)),
  });
  return () => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
    storage.clear();
  };
});

test('the agent in use is noted once for each workspace, and the favourite used last is at hand', async () => {
  const host = new FakeHost();
  host.agents.push(fakeAgent({ id: 'knowledge-curator', name: 'Curator', favorite: true }));
  const { root, state, settle } = startRoot(host);
  await settle();
  expect(shortcutAgent(state())?.name).toBe('Curator'); // nothing used yet: by name

  root.navigation.interactWith('network-query');
  root.navigation.interactWith('network-query');
  expect(localStorage.setItem).toHaveBeenCalledOnce();
  root.navigation.interactWith('dar-idovad');
  expect(shortcutAgent(state())?.name).toBe('Network Query');
  expect(storage.get('recent-agents:')).toBe('["dar-idovad","network-query"]');

  host.send('onSettingsChanged', { ...host.settings, workspaceDirectory: '/other' });
  root.navigation.interactWith('dar-idovad');
  expect(storage.get('recent-agents:/other')).toBe('["dar-idovad"]');
});

test('conversations open in the tab of their agent, output starts anew each time', async () => {
  const { root, state, settle } = startRoot();
  await settle();
  root.navigation.showConversation(create.id);
  expect(state()).toMatchObject({ tab: 'agents', selected: create.id });
  root.navigation.showConversation(ask.id);
  expect(state()).toMatchObject({ tab: 'chat', selected: undefined });
  root.navigation.open('output', { agentId: create.id });
  const first = state().visits.output;
  root.navigation.open('output', { agentId: create.id });
  expect(state()).toMatchObject({ tab: 'output', visits: { output: { target: { agentId: create.id } } } });
  expect(state().visits.output?.number).not.toBe(first?.number);
  root.navigation.chooseTab('output');
  expect(state().visits.output).toBeUndefined();
});

test('dialogs stack: one asked for again comes to the front, and nothing else is touched', async () => {
  const { root, state, settle } = startRoot();
  await settle();
  const { navigation } = root;
  expect([navigation.canOpen('analysis'), navigation.canOpen('chat')]).toEqual([true, false]); // as registered
  navigation.open('analysis', { agentId: 'a' });
  navigation.open('preview', { path: 'a.md' });
  const [analysis] = state().dialogs;
  navigation.open('preview', { path: 'b.md' });
  expect(state().dialogs).toMatchObject([{ id: 'analysis' }, { id: 'preview', target: { path: 'b.md' } }]);
  expect(state().dialogs[0]).toBe(analysis);
  navigation.open('analysis', { agentId: 'b' });
  expect(state().dialogs.map(({ id }) => id)).toEqual(['preview', 'analysis']);
  expect(state().dialogs[1]?.number).not.toBe(analysis?.number);
  navigation.closeDialog('analysis');
  expect(state().dialogs).toMatchObject([{ id: 'preview' }]);
});

test('an agent that the page does not know yet is looked for, and leaves the screen when there is none', async () => {
  const { host, root, state, settle } = startRoot();
  await settle();
  host.agents.push(fakeAgent({ id: 'new', name: 'New' }));
  root.navigation.showConversation('new');
  await settle();
  expect(state()).toMatchObject({ selected: 'new', agents: { length: 4 } });
  root.navigation.showConversation('gone');
  await settle();
  expect(state().selected).toBeUndefined();
});

test('a window that was closed opens again on the same screen, if its agent is still there', async () => {
  const { root, settle } = startRoot();
  await settle();
  root.navigation.showConversation('network-query');
  root.navigation.chooseTab('configuration');
  const slow = new FakeHost();
  slow.answers['agents.list'] = () => new Promise(() => {});
  const next = startRoot(slow);
  await next.settle();
  expect(next.state()).toMatchObject({ tab: 'agents', selected: 'network-query', agents: [] });
  expect(targetOf(next.state(), 'network-query')?.name).toBe('Network Query');
  const host = new FakeHost();
  host.agents.pop();
  const last = startRoot(host);
  await last.settle();
  expect(last.state().selected).toBeUndefined();
});

const target: NavigationTarget = { workspace: null, agentId: 'network-query', executionId: 'e1' };

test.each([
  [
    'its analysis',
    target,
    { tab: 'agents', dialogs: [{ id: 'analysis', target: { agentId: 'network-query', executionId: 'e1' } }] },
  ],
  [
    'its file',
    { ...target, outputPath: 'a/b.md' },
    { tab: 'agents', dialogs: [{ id: 'preview', target: { path: 'a/b.md' } }] },
  ],
  [
    'nothing in another workspace',
    { ...target, workspace: '/other' },
    { tab: 'chat', desktopMessage: 'This notification belongs to another workspace.' },
  ],
  [
    'nothing without its agent',
    { ...target, agentId: 'gone' },
    { tab: 'chat', desktopMessage: 'This Agent is no longer available.' },
  ],
])('a notification leads to %s', async (_, clicked, expected) => {
  const { host, state, settle } = startRoot();
  await settle();
  host.send('onDesktopNavigate', clicked);
  await settle();
  expect(state()).toMatchObject(expected);
});

test('a notification waits for every dialog to close, and only the last one counts', async () => {
  const { host, dialogs, state, settle } = startRoot();
  await settle();
  dialogs.open = true;
  host.send('onDesktopNavigate', target);
  host.send('onDesktopNavigate', { ...target, agentId: 'create-agent' });
  await vi.advanceTimersByTimeAsync(1_000);
  expect(state().tab).toBe('chat');
  dialogs.open = false;
  await vi.advanceTimersByTimeAsync(250);
  expect(state()).toMatchObject({ tab: 'agents', selected: 'create-agent' });
  expect(host.count('agents.inspect')).toBe(host.agents.length + 1);
});
