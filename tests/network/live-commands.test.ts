/*
 * Drives a VOPRA device tool through a working host, with a scripted model in place of a real one,
 * and checks who gets a command through, how a running command is stopped and how a person sets
 * the access up in a window. `run` builds the model turn that calls `vopra.cli.run`, and
 * `provider.script` has to queue it before the run that will ask for it. The tests then look from
 * two sides: at the messages the model was sent, and at `tool.commands()`, which lists what
 * reached the tool. Each test opens its own network, so no account or permission carries over.
 */
import { expect, test, vi } from 'vitest';
import { VOPRA_CONNECTION_ID } from '../../src/contracts/connections/account.js';
import { openLiveWindow } from '../connections/live-window.js';
import { photograph } from '../kit/browser.js';
import { openNetwork } from './open-network.js';

/**
 * Up to 20 seconds for a click or a wait that hangs on work behind the window, such as a sign in
 * or an agent run.
 */
const patience = { timeout: 20_000 };
const source = { connectionId: VOPRA_CONNECTION_ID, capabilities: ['vopra.manage'] };
const connections = [source];
/**
 * Callers that leave out the key all send `device-read-1`. The first test relies on this: it
 * repeats the same key in a second run and still expects the command to be carried out.
 */
const run = (args: readonly string[], idempotencyKey = 'device-read-1') => [
  { call: 'ruruvevev', arguments: { operation: 'vopra.cli.run', input: { args }, idempotencyKey } },
];
const selection = { tools: ['ruruvevev'], plugins: [], skills: [] };

test('an agent gets to the network only where the connector is switched on and the account allowed', async () => {
  const { createAgent, add, allow, begin, ended, provider, tool } = await openNetwork({
    answers: { 'device show': 'The switch is well.' },
  });
  /** What the agent is told when it gives a command. */
  const ask = async (agentId: string) => {
    // Two turns: the call, then a closing text once the tool result is in. The last request
    // therefore holds that result, and `findLast` picks it.
    provider.script(run(['device', 'show', 'switch']), [{ text: 'Done.' }]);
    await ended(await begin(agentId));
    return JSON.stringify(provider.requests.at(-1)?.messages.findLast(({ role }) => role === 'tool'));
  };
  await add();
  const reader = await createAgent({ name: 'Reader', resourceSelection: { ...selection, connections } });
  // Has neither the connector nor the connection, so the permission that `allow` gives later does
  // not help it. Its refusal names the connector, not the account.
  const other = await createAgent({
    name: 'Other',
    enabledConnectors: [],
    resourceSelection: { ...selection, connections: [] },
  });

  // The account exists by now but nobody has signed in, so the agent is pointed to
  // `connections.connect`. Calling `allow` any earlier would skip this case.
  expect(await ask(reader)).toContain('Use connections.connect');
  await allow();
  expect(await ask(reader)).toContain('The switch is well.');
  expect(await ask(reader)).toContain('The switch is well.'); // the same key, in another run
  expect(await ask(other)).toContain('Enable the VOPRA connector');
  const isAsked = ({ args }: { args: readonly string[] }) => args[0] === 'device';
  // Four questions, two commands: the refusals before `allow` and for `other` never start the
  // tool, while both allowed calls do. The filter keeps other kinds of command out of the count.
  expect((await tool.commands()).filter(isAsked)).toHaveLength(2);
});

test('stopping an agent ends its command, even one that ignores it', async () => {
  // The restart takes ten minutes, so a process that is gone within the test cannot simply have
  // finished.
  const { data, createAgent, add, allow, begin, ended, provider, tool } = await openNetwork({
    waits: { restart: 600_000 },
    isStubborn: true,
  });
  await add();
  await allow();
  const agent = await createAgent({ name: 'Operator', resourceSelection: { ...selection, connections } });
  // One turn is enough, because the run is cancelled while the command still hangs and the model
  // is not asked again.
  provider.script(run(['restart', 'switch']));
  const executionId = await begin(agent);
  // `waitFor` calls again for as long as the callback throws. Cancelling before the command has
  // started would leave no process to check.
  const pid = await vi.waitFor(async () => {
    const command = (await tool.commands()).find(({ args }) => args[0] === 'restart');
    if (!command) throw new Error('Not yet.');
    return command.pid;
  });
  await data('execution.cancel', { executionId });
  expect((await ended(executionId)).status).toBe('cancelled');
  // Signal 0 sends nothing and just asks whether the process exists; ESRCH means that it does not.
  // The check is repeated because the process may outlive the `cancelled` status by a moment.
  await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow('ESRCH'));
});

test('a wish for the network is signed in, allowed and tried in the window, up to a result that the user accepts', async () => {
  const { data, desktop, provider } = await openNetwork({ answers: { 'device list': [{ hostname: 'switch-7' }] } });
  const id = crypto.randomUUID();
  const requirements = [{ id: 'devices', description: 'List the devices', access: 'write' }];
  const needs = { intent: 'See what is in my network', service: 'VOPRA', requirements, targetMode: 'task' };
  // `requirementId` has to equal the `id` in `requirements`; it ties the wish to the capability
  // that will serve it.
  const mappings = [{ requirementId: 'devices', capabilityId: 'vopra.manage' }];
  await data('connections.creation.start', { id, intent: needs.intent });
  await data('connections.creation.update', { id, expectedRevision: 1, needs, connectorId: 'vopra', mappings });

  const { page, host } = await openLiveWindow(desktop);
  Object.assign(host, { settings: await data('settings.get') });
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click(patience);
  await page.getByRole('tab', { name: 'Resources' }).click();
  await press('Continue setup');
  await photograph(page, host, 'vopra-wish');
  await press('Prepare connection');
  await press('Sign in to VOPRA');
  const dialog = page.getByRole('dialog');
  const type = (field: string, text: string) => dialog.getByRole('textbox', { name: field, exact: true }).fill(text);
  await type('Root service URL', 'https://root.test');
  await type('Account', 'admin');
  // The wrong password comes first, and the dialog must stay open with its alert. The second
  // attempt fills in the password alone, so the address and the account have to survive the
  // failure.
  await dialog.getByLabel('Password').fill('wrong');
  await dialog.getByLabel('Password').press('Enter');
  await dialog.getByRole('alert').getByText('VOPRA rejected the sign in').waitFor(patience);
  await photograph(page, host, 'vopra-sign-in');
  await dialog.getByLabel('Password').fill('secret');
  await dialog.getByLabel('Password').press('Enter');
  await page.getByText('VOPRA · admin').waitFor(patience);
  await press('Allow');
  await press('Enable for setup assistant');
  await photograph(page, host, 'vopra-allowed');
  await press('Check service access');
  // Queued before the press on "Test read access", since that starts the run that asks the model.
  provider.script(run(['device', 'list']), [{ text: 'One device: switch-7.' }]);
  await page.getByRole('textbox', { name: 'Test target' }).fill('My network', patience);
  await press('Test read access');
  await page.getByRole('region', { name: 'Latest setup message' }).getByText('switch-7').waitFor(patience);
  await press('Review trial results');
  await page.getByRole('combobox', { name: 'Completed setup trial' }).press('Enter', patience);
  await page.getByRole('option').last().press('Enter');
  await press('Show trial result');
  await page.getByRole('region', { name: 'Trial result' }).waitFor(patience);
  await photograph(page, host, 'vopra-trial');
  await press('This result meets my task');
  await press('Finish setup');
  await press('Done — all connections');
  await page.getByRole('article', { name: 'Saved connection VOPRA' }).getByText('Available').waitFor(patience);
  await photograph(page, host, 'vopra-connected');
});
