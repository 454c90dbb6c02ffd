import { expect, test } from 'vitest';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { accountId, signedIn } from '../accounts/accounts.fixture.js';
import { ConnectorPlugins } from '../accounts/plugins.js';
import { destination, openConsent } from './consent.fixture.js';
import { DisclosureApprovals } from './disclosure-approvals.js';

type Lab = Awaited<ReturnType<typeof openConsent>>;
const id = accountId(1);
const reading = [{ connectionId: id, capabilities: ['mail.read'] }];
const revisionOf = ({ accounts }: Lab) => accounts.get(id).revision;

test.each<[what: string, change: (lab: Lab, context: AgentContext) => unknown]>([
  ['the user takes the approval back', (lab) => lab.accounts.revokeApplication(id, revisionOf(lab))],
  [
    'somebody else is signed in, even when that is approved again',
    async (lab) => {
      const { revision } = await lab.accounts.reconcileSession(id, revisionOf(lab), 'b'.repeat(64), ['mail.read']);
      await lab.accounts.approveApplication(id, revision, ['mail.read']);
    },
  ],
  ['the account is off', (lab) => lab.accounts.configure({ id, expectedRevision: revisionOf(lab), enabled: false })],
  [
    'its package is off',
    ({ store }) =>
      new ConnectorPlugins(store).pluginConfigure({ id: 'standard-mail', enabled: false, expectedRevision: 1 }),
  ],
  ['it is not chosen for the task', (_lab, context) => (context.selectedConnectionIds = [])],
  ['its connector is off for the agent', (_lab, context) => (context.enabledConnectors = [])],
  ['the run never had it', (_lab, context) => (context.connections = [])],
  ['the agent has moved', ({ state }) => (state.agent = { ...state.agent, directory: '/elsewhere' })],
])('a run may use an account no more when %s', async (_what, change) => {
  const lab = await openConsent();
  await signedIn(lab);
  const context = await lab.begin(reading);
  const { disclosure } = lab;
  expect(await disclosure.authorize(context, destination, reading)).toBe(true);
  expect(await disclosure.authorize(context, { ...destination, model: 'n' }, reading)).toBe(false);
  await disclosure.retainSources(context, reading);
  expect(context.connectionSources).toEqual(reading);

  await change(lab, context);
  expect(await disclosure.authorize(context, destination, reading)).toBe(false);
  await expect(disclosure.retainSources(context, reading)).rejects.toThrow('Data-sharing approval is no longer valid.');
});

test('the approval for all agents is the same whatever the order of the accounts', async () => {
  const one = await openConsent();
  expect(await one.disclosure.captureApplication(destination)).toBeNull();
  await signedIn(one);
  await signedIn(one, { id: accountId(2) });
  const consent = await one.disclosure.captureApplication(destination);
  await one.store.change(({ connections }) => ({ connections: connections.toReversed() }));
  const again = await one.disclosure.captureApplication(destination);
  expect(again?.id).toBe(consent?.id);
  expect(consent).toMatchObject({ scope: 'application', authorizations: [{ generation: 1 }, { generation: 1 }] });
});

test('what a run has seen may go on to its model, and to no other', async () => {
  const lab = await openConsent();
  await signedIn(lab);
  const context = await lab.begin(reading);
  await lab.accounts.revokeApplication(id, revisionOf(lab));
  expect(await lab.disclosure.authorizeModel(context, destination)).toBe(true);
  const elsewhere = { ...destination, baseUrl: 'https://other.test/v1' };
  expect(await lab.disclosure.authorizeModel(context, elsewhere)).toBe(false);
  expect(await lab.disclosure.authorizeModel({ ...context, connectionConsent: null }, destination)).toBe(false);
});

const mailbox = [{ connectionId: id, capabilities: ['gmail.read'] }];

/** An agent that has an account of its own, which is signed in. */
async function openReviewed(capabilities = ['gmail.read']) {
  const lab = await openConsent();
  await lab.accounts.create({ id, connectorId: 'google-workspace', label: 'Private' });
  await lab.accounts.authorization(id, 1, ['gmail.read']);
  lab.state.agent = { ...lab.state.agent, connections: [{ connectionId: id, capabilities }] };
  let now = 0;
  const approvals = new DisclosureApprovals(lab.review, () => now);
  return {
    ...lab,
    approvals,
    wait: (ms: number) => {
      now += ms;
    },
  };
}

test('the user approves exactly what was shown, once, and the agent begins anew', async () => {
  const lab = await openReviewed();
  const { approvals, state, events, disclosure } = lab;
  const preview = await approvals.preview('writer');
  expect(preview).toMatchObject({
    accounts: [{ connectionId: id, label: 'Private', capabilities: ['gmail.read'] }],
    destination,
  });
  expect(await approvals.approve('writer', preview.previewId)).toMatchObject({ state: 'approved', revision: 2 });
  expect(events).toEqual(['writer begins anew']);
  await expect(approvals.approve('writer', preview.previewId)).rejects.toThrow('expired or is unavailable');
  expect(await approvals.status('writer')).toMatchObject({ state: 'approved', destination });

  const context = await lab.begin(mailbox);
  expect(await disclosure.authorize(context, destination)).toBe(true);
  await lab.accounts.authorization(id, 2, ['gmail.read']); // signed in anew
  expect(await disclosure.authorize(context, destination)).toBe(false);
  expect(await approvals.status('writer')).toMatchObject({ state: 'review-required', destination });

  expect(await approvals.revoke('writer', state.agent.revision)).toMatchObject({ state: 'not-approved' });
  expect(events).toHaveLength(2);
  expect(await approvals.status('writer')).toMatchObject({ state: 'not-approved', approvedAt: null });
});

test('an approval for one agent counts beside one for all, each for its accounts', async () => {
  const lab = await openReviewed();
  await signedIn(lab, { id: accountId(2) });
  const both = [...mailbox, { connectionId: accountId(2), capabilities: ['mail.read'] }];
  const before = await lab.begin(both);
  expect(await lab.disclosure.authorize(before, destination)).toBe(false);
  const { previewId } = await lab.approvals.preview('writer');
  await lab.approvals.approve('writer', previewId);
  const context = await lab.begin(both);
  expect(await lab.disclosure.authorize(context, destination)).toBe(true);
  expect((await lab.disclosure.captureApplication(destination))?.bindings).not.toContainEqual(mailbox[0]);

  await lab.approvals.revoke('writer', lab.state.agent.revision);
  expect(await lab.disclosure.authorize(context, destination, mailbox)).toBe(false);
  expect(await lab.disclosure.authorize(context, destination, both.slice(1))).toBe(true);
});

test.each<[refusal: string, change: (lab: Awaited<ReturnType<typeof openReviewed>>) => unknown]>([
  ['Disclosure preview expired or is unavailable.', ({ wait }) => wait(300_000)],
  ['Disclosure preview expired or is unavailable.', ({ state }) => (state.root = '/other')],
  ['Disclosure settings changed.', ({ accounts }) => accounts.configure({ id, expectedRevision: 2, label: 'New' })],
  ['Disclosure settings changed.', ({ state }) => (state.destination = { ...destination, model: 'n' })],
  ['This connection uses application-wide access.', ({ accounts }) => accounts.revokeApplication(id, 2)],
  ['Sign in and enable', ({ accounts }) => accounts.authorization(id, 2, null)],
])('nothing is approved after a change: %s', async (refusal, change) => {
  const lab = await openReviewed();
  const { previewId } = await lab.approvals.preview('writer');
  await change(lab);
  await expect(lab.approvals.approve('writer', previewId)).rejects.toThrow(refusal);
  expect(lab.state.agent.connectionConsent).toBeUndefined();
  expect(lab.events).toEqual([]);
});

test('only reviewed services of accounts that are there can be approved for one agent', async () => {
  const { approvals, state } = await openReviewed(['gmail.read', 'drive.read']);
  await expect(approvals.preview('writer')).rejects.toThrow('The selected service is not authorized or reviewed');
  state.agent = { ...state.agent, connections: [{ connectionId: accountId(9), capabilities: ['gmail.read'] }] };
  await expect(approvals.preview('writer')).rejects.toThrow('A selected connection is unavailable.');
  state.agent = { ...state.agent, connections: [] };
  await expect(approvals.preview('writer')).rejects.toThrow('Save at least one connected account');
  state.root = null;
  await expect(approvals.preview('writer')).rejects.toThrow('Choose a workspace before reviewing disclosure.');
});
