import { beforeEach, describe, expect, test, vi } from 'vitest';
import { providerStatusOf, refusal } from '../../shared/bridge.fixture.js';
import type { Data } from '../../shared/operations.js';
import { held, startRoot } from './root.fixture.js';

beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

const ready = async () => {
  const started = startRoot();
  await started.settle();
  const chats = started.made[0];
  if (!chats) throw new Error('No conversations were made.');
  return { ...started, chats, actions: started.root.actions };
};

describe('a handoff', () => {
  const handoff = { target: { id: 'network-query', name: 'Network Query', kind: 'agent' }, prompt: 'Why?' } as const;

  test('continues with the specialist', async () => {
    const { chats } = await ready();
    await chats.onHandoff?.('e1', handoff);
    const specialist = expect.objectContaining({ id: 'network-query' });
    expect(chats.send).toHaveBeenCalledWith(specialist, 'Why?', 'conversation', 'e1');
  });

  test('leaves the request in the draft of a specialist without a model', async () => {
    const { chats, root, host } = await ready();
    root.provider.replace(providerStatusOf(host.settings, false));
    chats.setDraft('network-query', 'Before');
    await expect(chats.onHandoff?.('e1', handoff)).rejects.toThrow('needs model setup');
    expect(chats.get('network-query').draft).toBe('Before\n\nWhy?');
  });

  test('disturbs nobody at work, and ends silently when the workspace has changed', async () => {
    const { chats, host } = await ready();
    chats.chat('network-query').set({ status: 'running' });
    await expect(chats.onHandoff?.('e1', handoff)).rejects.toThrow('is busy');
    await expect(chats.onHandoff?.('e1', { ...handoff, target: { ...handoff.target, id: 'gone' } })).rejects.toThrow(
      'is unavailable',
    );
    const running = chats.onHandoff?.('e1', handoff);
    host.send('onSettingsChanged', { ...host.settings, workspaceDirectory: '/other' });
    await running;
    expect(chats.send).not.toHaveBeenCalled();
  });
});

test.each([
  ['its agent', 'network-query', 'network-query', 'More'],
  ['the assistant when it names none', undefined, 'dar-idovad', 'More'],
  ['the assistant itself', 'dar-idovad', 'dar-idovad', 'More'],
  [
    'the assistant when its agent is gone',
    'gone',
    'dar-idovad',
    "The report's original Agent is unavailable. Continue with Ask; the saved report is preserved.\n\nMore",
  ],
])('the follow-up to a report goes to %s', async (_, agentId, to, draft) => {
  const { actions, chats, root, state } = await ready();
  root.store.set({ modelSetup: true });
  root.navigation.open('preview', { path: 'a.ui.json' });
  actions.reportFollowup('More', agentId);
  expect(chats.prefillSuggestion).toHaveBeenCalledWith(to, draft);
  expect(state()).toMatchObject({
    modelSetup: false,
    dialogs: [],
    tab: to === 'dar-idovad' ? 'chat' : 'agents',
  });
});

describe('a trial', () => {
  test('runs the task beside the draft', async () => {
    const { actions, chats, state } = await ready();
    await actions.startTrial('network-query', 'Try', []);
    expect(chats.setConnectionIds).toHaveBeenCalledWith('network-query', []);
    const options = { includeDraftImages: false, preserveDraft: true };
    const agent = expect.objectContaining({ id: 'network-query' });
    expect(chats.send).toHaveBeenCalledWith(agent, 'Try', 'conversation', undefined, options);
    expect(state()).toMatchObject({ tab: 'agents', selected: 'network-query' });
  });

  test('waits for a free agent and a model that answers', async () => {
    const { actions, host, chats } = await ready();
    await expect(actions.startTrial('gone', 'Try')).rejects.toThrow('unavailable in the current workspace');
    host.states['network-query'] = { activeExecutionId: 'e1' };
    await expect(actions.startTrial('network-query', 'Try')).rejects.toThrow('Wait for or stop');
    host.states = {};
    host.provider = providerStatusOf(host.settings, false);
    await expect(actions.startTrial('network-query', 'Try')).rejects.toThrow('No OpenRouter credential');
    expect(chats.send).not.toHaveBeenCalled();
  });
});

test('a setup of another workspace does not talk to the assistant of this one', async () => {
  const { actions, host } = await ready();
  const status = held<Data<'provider.status'>>();
  host.answers['provider.status'] = () => status.answer;
  const check = actions.ensureReady();
  host.send('onSettingsChanged', { ...host.settings, workspaceDirectory: '/other' });
  status.release(host.provider);
  await expect(check).rejects.toThrow('Workspace changed.');
});

test('a refused deletion is told and leaves the agent in the list', async () => {
  const { actions, host, state, settle } = await ready();
  const agent = state().agents[2];
  if (!agent) throw new Error('The host has no third agent.');
  host.answers['agents.delete'] = () => refusal('AGENT_PROTECTED', 'agents.delete');
  await expect(actions.deleteAgent(agent)).rejects.toThrow('System Agent definitions cannot be modified');
  await settle();
  expect(state().agents).toContain(agent);
});
