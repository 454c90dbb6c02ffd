import { beforeEach, describe, expect, test, vi } from 'vitest';
import { firstQuestions } from '../../../contracts/desktop/page-bridge.js';
import { FakeHost, fakeAgent, providerStatusOf, refusal } from '../../shared/bridge.fixture.js';
import type { Data } from '../../shared/operations.js';
import { held, startRoot } from './root.fixture.js';

beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

describe('start', () => {
  test('reads everything once, side by side', async () => {
    const { host, state, settle } = startRoot();
    await settle();
    expect(state()).toMatchObject({ settings: host.settings, directoryLoading: false, modelSetup: false });
    expect(state().agents.map(({ id, name, status }) => [id, name, status])).toEqual([
      ['dar-idovad', 'Ask Ulmira', 'Ready'],
      ['create-agent', 'Create agent', 'Ready'],
      ['network-query', 'Network Query', 'Ready'],
    ]);
    expect(['settings.get', 'provider.status', 'agents.list'].map((id) => host.count(id as 'settings.get'))).toEqual([
      1, 1, 1,
    ]);
    // The window asks these before the page can: others would be asked for nothing.
    expect(JSON.stringify(host.requests.slice(0, firstQuestions.length))).toBe(JSON.stringify(firstQuestions));
  });

  test('leads to the model setup when the assistant cannot answer, but not before the agents are known', async () => {
    const host = new FakeHost();
    host.provider = providerStatusOf(host.settings, false);
    const list = held<Data<'agents.list'>>();
    host.answers['agents.list'] = () => list.answer;
    const { state, settle } = startRoot(host);
    await settle();
    expect(state().modelSetup).toBeUndefined();
    list.release({ agents: [], nextOffset: null, complete: true });
    await settle();
    expect(state().modelSetup).toBe(true);
  });

  test('does not wait for the last of many agents', async () => {
    const host = new FakeHost();
    host.agents.push(...Array.from({ length: 9 }, (_, n) => fakeAgent({ id: `agent-${n}`, name: `Agent ${n}` })));
    const { 'agents.list': list } = host.answers;
    const rest = held<void>();
    host.answers['agents.list'] = async (page) => {
      if (page.offset) await rest.answer;
      return list?.(page) ?? Promise.reject();
    };
    const { state, settle, made } = startRoot(host);
    await settle();
    expect(state()).toMatchObject({ modelSetup: false, directoryLoading: true, agents: { length: 5 } });
    rest.release();
    await settle();
    expect(state()).toMatchObject({ directoryLoading: false, agents: { length: 12 } });
    expect(made[0]?.reconcileSession).toHaveBeenCalledTimes(12);
  });

  test('an agent that changes while all are read is no failure', async () => {
    const host = new FakeHost();
    const { 'agents.inspect': inspect } = host.answers;
    const [agent] = host.agents;
    host.answers['agents.inspect'] = (input) => {
      if (agent && input.agentId === agent.id && agent.revision < 3) agent.revision++;
      return inspect?.(input) ?? Promise.reject();
    };
    const { state, settle } = startRoot(host);
    await settle();
    expect(state()).toMatchObject({ directoryError: '', directoryLoading: false });
    expect(state().agents[0]?.revision).toBe(3);
  });

  test('a refused read of the agents does not hold the decision up', async () => {
    const host = new FakeHost();
    host.provider = providerStatusOf(host.settings, false);
    host.answers['agents.list'] = () => refusal('AGENT_STORAGE_FAILED', 'agents.list');
    const { state, settle } = startRoot(host);
    await settle();
    expect(state().modelSetup).toBe(true);
    expect(state().directoryError).toContain('Agent persistence failed');
  });

  test('without settings it stays on the error page, whatever comes later', async () => {
    const host = new FakeHost();
    host.answers['settings.get'] = () => refusal('INTERNAL_ERROR', 'settings.get');
    const { state, settle } = startRoot(host);
    await settle();
    host.send('onSettingsChanged', host.settings);
    await settle();
    expect(state().fatalError).toBe('The operation could not be completed.');
  });
});

describe('answers out of order', () => {
  test('of two provider statuses the one asked for last stays', async () => {
    const { host, state, settle } = startRoot();
    await settle();
    const [slow, quick] = [true, false].map((present) => providerStatusOf(host.settings, present));
    const first = held<Data<'provider.status'>>();
    host.answers['provider.status'] = () => first.answer;
    host.send('onSettingsChanged', { ...host.settings, workspaceName: 'One' });
    host.answers['provider.status'] = () => quick as Data<'provider.status'>;
    host.send('onSettingsChanged', { ...host.settings, workspaceName: 'Two' });
    await settle();
    first.release(slow as Data<'provider.status'>);
    await settle();
    expect(state().provider).toEqual(quick);
  });

  test('a read of the agents that something has overtaken shows nothing', async () => {
    const { host, root, state, settle } = startRoot();
    await settle();
    const old = held<Data<'agents.list'>>();
    host.answers['agents.list'] = () => old.answer;
    void root.directory.refresh();
    await settle();
    const current = held<Data<'agents.list'>>();
    host.answers['agents.list'] = () => current.answer;
    void root.directory.refresh();
    await settle();
    old.release({ agents: [], nextOffset: null, complete: true });
    await settle();
    expect(state()).toMatchObject({ directoryLoading: true, agents: { length: 3 } });
    current.release({ agents: host.agents.slice(0, 1), nextOffset: null, complete: true });
    await settle();
    expect(state()).toMatchObject({ directoryLoading: false, agents: { length: 1 } });
  });

  test('a change of the settings is newer than an answer that arrives after it', async () => {
    const host = new FakeHost();
    const late = held<Data<'settings.get'>>();
    host.answers['settings.get'] = () => late.answer;
    const { state, settle } = startRoot(host);
    host.send('onSettingsChanged', { ...host.settings, workspaceName: 'New' });
    late.release(host.settings);
    await settle();
    expect(state().settings?.workspaceName).toBe('New');
  });
});

describe('changes', () => {
  test('what belongs together costs one read, and an unchanged answer tells nobody', async () => {
    const { host, root, window, settle, state } = startRoot();
    await settle();
    const { agents } = state();
    host.send('onExecutionEvent', { type: 'completed', executionId: 'e1' });
    host.send('onAgentStateChanged', { workspaceDirectory: null, agentId: 'dar-idovad', kind: 'changed' });
    window.dispatchEvent(new Event('focus'));
    await settle();
    expect(host.count('agents.list')).toBe(2);
    expect(state().agents).toBe(agents);

    const listener = vi.fn();
    root.store.subscribe(listener);
    root.provider.replace(structuredClone(host.provider));
    expect(listener).not.toHaveBeenCalled();
  });

  test('what happens to one of many agents is seen before all have been read', async () => {
    const { host, state, settle } = startRoot();
    await settle();
    host.answers['agents.list'] = () => new Promise(() => {});
    const tell = (agentId: string, kind: 'changed' | 'deleted') =>
      host.send('onAgentStateChanged', { workspaceDirectory: null, agentId, kind });
    const [, changed, gone] = host.agents;
    Object.assign(changed ?? {}, { name: 'Maker', revision: 2 });
    host.agents = host.agents.filter((agent) => agent !== gone).concat(fakeAgent({ id: 'new', name: 'New' }));
    tell('create-agent', 'changed');
    tell('network-query', 'deleted');
    tell('new', 'changed');
    await settle();
    expect(state().agents.map(({ name }) => name)).toEqual(['Ask Ulmira', 'Maker', 'New']);
  });

  test('a deleted agent leaves its conversation, one of another workspace does not', async () => {
    const { host, root, state, settle, made } = startRoot();
    await settle();
    root.store.set({ selected: 'network-query' });
    const event = { agentId: 'network-query', kind: 'deleted' } as const;
    host.send('onAgentStateChanged', { ...event, workspaceDirectory: '/elsewhere' });
    expect(state().selected).toBe('network-query');
    host.send('onAgentStateChanged', { ...event, workspaceDirectory: null });
    expect(state().selected).toBeUndefined();
    host.send('onAgentStateChanged', { ...event, workspaceDirectory: null, kind: 'session', sessionId: 's1' });
    expect(made[0]?.externalSession).toHaveBeenCalledWith('network-query', 's1');
  });

  test('an archived agent leaves its conversation', async () => {
    const { host, root, state, settle } = startRoot();
    await settle();
    root.store.set({ selected: 'network-query' });
    host.agents[2] = fakeAgent({ id: 'network-query', name: 'Network Query', archived: true });
    await Promise.all([root.directory.refresh(), settle()]);
    expect(state().selected).toBeUndefined();
  });

  test('another workspace takes everything with it', async () => {
    const { host, root, state, settle, made } = startRoot();
    await settle();
    root.store.set({ selected: 'network-query' });
    root.navigation.open('output', { agentId: 'network-query' });
    root.navigation.open('agentSettings', { agentId: 'network-query' });
    const slow = held<Data<'agents.list'>>();
    host.answers['agents.list'] = () => slow.answer;
    void root.directory.refresh();
    await settle();

    host.settings = { ...host.settings, workspaceDirectory: '/other' };
    host.answers['agents.list'] = () => ({ agents: [], nextOffset: null, complete: true });
    host.send('onSettingsChanged', host.settings);
    expect(state()).toMatchObject({ agents: [], selected: undefined, dialogs: [], visits: {} });
    expect(state().chats).toBe(made[1]);
    expect(made[0]?.onHandoff).toBeUndefined();
    slow.release({ agents: host.agents, nextOffset: null, complete: true });
    await settle();
    expect(state().agents).toEqual([]);
    expect(host.calls.filter(({ member }) => member === 'desktopReady')).toHaveLength(2);
  });

  test('another output folder closes what may show old files, and nothing else', async () => {
    const { host, root, state, settle, made } = startRoot();
    await settle();
    root.store.set({ selected: 'network-query' });
    root.navigation.open('output', { agentId: 'network-query' });
    root.navigation.open('connections', { connectionId: 'c1' });
    root.navigation.open('preview', { path: 'a/b.md' });
    host.send('onSettingsChanged', { ...host.settings, outputDirectory: '/out' });
    expect(state()).toMatchObject({ dialogs: [], selected: 'network-query', chats: made[0] });
    expect(state().visits).toMatchObject({ connections: undefined, output: { target: { agentId: 'network-query' } } });
  });

  test('a failed refresh says so and keeps what is known', async () => {
    const { host, window, state, settle } = startRoot();
    await settle();
    host.answers['settings.get'] = () => Promise.reject(new Error('gone'));
    window.dispatchEvent(new Event('online'));
    await settle();
    expect(state().directoryError).toBe('Cannot refresh application state. Retry when the connection is available.');
    expect(state().agents).toHaveLength(3);
  });
});
