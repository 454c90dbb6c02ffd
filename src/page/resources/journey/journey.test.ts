import { beforeEach, expect, test, vi } from 'vitest';
import { emptyResourceSelection } from '../../../contracts/agents/resource-selection.js';
import { FakeHost, fakeAgent, refusal } from '../../shared/bridge.fixture.js';
import { fakeChats } from '../../shared/chat-store.fixture.js';
import { ask } from '../../shared/chat-target.js';
import { Journey } from './journey.js';
import { acceptDefinition, connectAccount, linkGuide } from './journey-deeds.js';
import type { Creation, JourneyFacts } from './journey-facts.js';
import { enableSetupResource } from './setup-agent.js';

const id = '00000000-0000-4000-8000-000000000003';
const connectionId = '00000000-0000-4000-8000-000000000004';
const creation = {
  ...{ id, revision: 2, state: 'active', connectorId: 'notes', connectionId: null, setupId: null },
  needs: { intent: 'Read my notes', requirements: [{ id: 'read', description: 'Read', access: 'read' }] },
  mappings: [
    { requirementId: 'edit', capabilityId: 'connector.write' },
    { requirementId: 'read', capabilityId: 'connector.read' },
  ],
} as unknown as Creation;

let host: FakeHost;
let chats: ReturnType<typeof fakeChats>;
const sent = (operation: string) =>
  host.requests.filter((request) => request.operation === operation).map(({ input }) => input);

beforeEach(() => {
  host = new FakeHost();
  chats = fakeChats();
  host.answers['connections.creation.inspect'] = () => ({ creation, phase: 'connect', gaps: [], nextAction: '' });
});

/** A setup that has been read once. */
function openJourney() {
  const journey = new Journey(host.api, id);
  journey.set({ facts: { view: { creation, phase: 'discover', gaps: [] } } as unknown as JourneyFacts });
  const ensureReady = vi.fn(async () => {});
  journey.assistant = { store: chats, target: ask, configure: () => {}, ensureReady };
  return { journey, ensureReady };
}

test('sends one message at a time, with no account that is not allowed, and leaves the composer alone', async () => {
  const { journey } = openJourney();
  let end = () => {};
  chats.send.mockImplementation(
    (_target, _text, _intent, _from, options) =>
      new Promise((resolve) => {
        options?.onStarted?.();
        end = resolve;
      }),
  );
  const first = journey.send('Begin');
  await journey.send('Begin'); // the second click, before anything else could happen
  await vi.waitFor(() => expect(chats.send).toHaveBeenCalledOnce());
  const options = expect.objectContaining({ includeDraftImages: false, preserveDraft: true, connectionIds: [] });
  const text = expect.stringMatching(`^\\[Connection setup ${id}\\]\nBegin\n\nSetup context: `);
  expect(chats.send).toHaveBeenCalledWith(ask, text, 'conversation', undefined, options);
  expect(journey.state.sending).toBe(true);
  end();
  await first;
  expect(journey.state).toMatchObject({ sending: false, error: '' });
});

test.each<[what: string, happens: () => void, error: string]>([
  ['at work', () => chats.chat(ask.id).set({ status: 'running' }), 'The assistant is busy.'],
  [
    'at work since the conversation was asked for',
    () =>
      chats.restoreConversation.mockImplementation(async () => {
        chats.chat(ask.id).set({ status: 'running' });
        return true;
      }),
    'The assistant is busy.',
  ],
  ['without its conversation', () => chats.restoreConversation.mockResolvedValue(false), 'Could not restore'],
])('an assistant %s gets no message, and the user hears why', async (_, happens, error) => {
  const { journey } = openJourney();
  happens();
  await expect(journey.send('Begin')).rejects.toThrow(error);
  expect(journey.state.error).toContain(error);
  expect(chats.send).not.toHaveBeenCalled();
});

test('a message that the chat did not take is not passed off as sent', async () => {
  await expect(openJourney().journey.send('Begin')).rejects.toThrow('Could not restore');
});

test('an account is linked to the request as the user has seen it, and to nothing newer', async () => {
  await expect(connectAccount(host.api, { ...creation, revision: 1 })).rejects.toThrow('Setup changed.');
  const taskless = { ...creation, needs: { ...creation.needs, intent: '' } };
  await expect(connectAccount(host.api, taskless)).rejects.toThrow('Tell the assistant');
  host.answers['connections.creation.inspect'] = () => ({
    ...{ creation, phase: 'capability-gap', nextAction: '' },
    gaps: [{ requirementId: 'edit', reason: '' }],
  });
  await expect(connectAccount(host.api, creation)).rejects.toThrow('The proposed operations changed.');
  expect(host.count('connections.connect')).toBe(0);
});

test('the guide of the same task is used again, in the order in which it was saved', async () => {
  const capabilities = ['connector.read', 'connector.write'];
  const guide = { id: 'guide', state: 'active', agentId: ask.id, task: 'Read my notes', capabilities };
  const setups = [{ ...guide, id: 'old', state: 'paused' }, { ...guide, id: 'other', task: 'Other' }, guide];
  host.answers['connections.setup.list'] = () => ({ setups, nextCursor: null }) as never;
  host.answers['connections.setup.start'] = (input) => ({ setup: input }) as never;
  host.answers['connections.creation.update'] = () => ({ creation, phase: 'verify', gaps: [], nextAction: '' });
  await linkGuide(host.api, { ...creation, connectionId });
  expect(sent('connections.setup.start')).toEqual([expect.objectContaining({ id: 'guide', capabilities })]);
  expect(sent('connections.creation.update')).toEqual([{ id, expectedRevision: 2, setupId: 'guide' }]);

  host.answers['connections.setup.start'] = (input) =>
    ({ setup: input, blocker: (input as { id: string }).id === 'guide' ? 'workspace-changed' : null }) as never;
  await linkGuide(host.api, { ...creation, connectionId });
  expect(sent('connections.setup.start')).toHaveLength(3);
  expect(sent('connections.creation.update').at(-1)).not.toMatchObject({ setupId: 'guide' });
});

test('a definition that is not valid is not put to use', async () => {
  host.answers['connectors.validate'] = () => refusal('CONNECTION_READ_FAILED', 'connectors.validate');
  const draft = { definition: { id: 'notes' }, revision: 1, hash: 'h' };
  const facts = { view: { creation }, draft, accounts: [] } as unknown as JourneyFacts;
  await expect(acceptDefinition(host.api, facts)).rejects.toThrow();
  expect(host.count('connectors.activate')).toBe(0);
});

test('the assistant gets the account beside all that it may use, and only once', async () => {
  const other = { connectionId: '00000000-0000-4000-8000-000000000005', capabilities: ['mail.read'] };
  const own = { connectionId, capabilities: ['connector.write'] };
  const selection = { ...emptyResourceSelection(), tools: ['read'], connections: [other, own] };
  const agent = fakeAgent({
    id: ask.id,
    name: 'Ask',
    enabledConnectors: ['standard-mail'],
    resourceSelection: selection,
  });
  host.agents = [agent];
  host.answers['agents.update'] = ({ patch }) => {
    host.agents = [fakeAgent({ ...agent, ...(patch as object), revision: 2 })];
    return {} as never;
  };
  const enable = () => enableSetupResource(host.api, connectionId, 'notes', ['connector.read']);
  await enable();
  await enable();
  const connections = [{ connectionId, capabilities: ['connector.read', 'connector.write'] }, other];
  const patch = { enabledConnectors: ['standard-mail', 'notes'], resourceSelection: { ...selection, connections } };
  expect(sent('agents.update')).toEqual([{ agentId: ask.id, expectedRevision: 1, patch }]);
});
