import { beforeEach, expect, test, vi } from 'vitest';
import type { NavigationTarget } from '../../../contracts/desktop/page-bridge.js';
import { FakeHost, fakeAgent } from '../../shared/bridge.fixture.js';
import { create } from '../../shared/chat-target.js';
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
  const [, , agent] = state().agents;
  if (!agent) throw new Error('The host has no third agent.');
  root.navigation.openConversation(create);
  expect(state()).toMatchObject({ tab: 'agents', selected: create });
  root.navigation.openConversation({ ...agent, id: 'dar-idovad' });
  expect(state()).toMatchObject({ tab: 'chat', selected: undefined });
  root.navigation.showOutput(agent);
  root.navigation.showOutput(agent);
  expect(state()).toMatchObject({ tab: 'output', outputAgent: agent, outputNavigation: 2 });
  root.navigation.chooseTab('output');
  expect(state().outputAgent).toBeUndefined();
});

test('a window that was closed opens again on the same screen, if its agent is still there', async () => {
  const { root, state, settle } = startRoot();
  await settle();
  root.navigation.openConversation(state().agents[2] ?? create);
  root.navigation.chooseTab('configuration');
  const next = startRoot();
  await next.settle();
  expect(next.state()).toMatchObject({ tab: 'agents', selected: { id: 'network-query' } });
  const host = new FakeHost();
  host.agents.pop();
  const last = startRoot(host);
  await last.settle();
  expect(last.state().selected).toBeUndefined();
});

const target: NavigationTarget = { workspace: null, agentId: 'network-query', executionId: 'e1' };

test.each([
  ['its analysis', target, { tab: 'agents', analysis: { agentId: 'network-query', executionId: 'e1' } }],
  ['its file', { ...target, outputPath: 'a/b.md' }, { tab: 'agents', preview: { path: 'a/b.md' } }],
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
  expect(state()).toMatchObject({ tab: 'agents', selected: { id: 'create-agent' } });
  expect(host.count('agents.list')).toBe(2);
});
