import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../tests/kit/browser.js';
import { FakeHost, fakeAgent, refusal } from '../shared/bridge.fixture.js';
import type { Data } from '../shared/operations.js';
import { AgentsScreen } from './agents-screen.fixture.js';

const issue = { id: '1', kind: 'inputs', resource: '/logs', message: '' } as const;

function hostWithAgents(): FakeHost {
  const host = new FakeHost();
  host.agents.push(
    fakeAgent({ id: 'reporter', name: 'Reporter', defaultTask: 'Write the report', revision: 4 }),
    fakeAgent({ id: 'talker', name: 'Talker' }),
    fakeAgent({ id: 'worker', name: 'Worker', defaultTask: 'Work' }),
    fakeAgent({ id: 'retired', name: 'Retired', defaultTask: 'Rest', archived: true }),
  );
  host.states = { worker: { activeExecutionId: 'e1' }, reporter: { resourceIssues: [issue] } };
  host.answers['agents.groups.list'] = () => ({ revision: 0, groups: [] });
  host.answers['schedules.list'] = () => ({ schedules: [] });
  return host;
}

test('every agent offers what can be done with it now', async () => {
  const host = hostWithAgents();
  const agents = await new AgentsScreen(await openPage({ host })).open();
  const { page } = agents;
  await photograph(page, host, 'agents');
  const offers = async (name: string) => {
    const buttons = agents.row(name).getByRole('button', { name: /^(Run|Talk|Output)$/, disabled: false });
    return (await buttons.allTextContents()).join(' ');
  };
  await agents.row('Reporter').getByText('Check setup').waitFor();
  expect(await offers('Reporter')).toBe('Run Talk Output');
  expect(await offers('Talker')).toBe('Talk Output');
  await agents.row('Worker').getByText('Running').waitFor();
  expect(await offers('Worker')).toBe('Talk Output');
  expect(await agents.row('Ask Ulmira').getByRole('button', { name: 'Run' }).count()).toBe(0);
  await agents.button('More actions for Ask Ulmira').click();
  expect(await page.getByRole('menuitem', { name: 'Delete' }).isDisabled()).toBe(true);
  await page.keyboard.press('Escape');

  await agents.choose('Worker', 'Manage');
  expect(await page.getByRole('menuitem', { name: 'Archive Agent' }).isDisabled()).toBe(true);
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: /^Archived/ }).click();
  await agents.row('Retired').getByText('Archived').waitFor();
  expect(await offers('Retired')).toBe('Output');
});

test('agents are sorted by the names that they have in the language of the window', async () => {
  const host = hostWithAgents();
  host.agents.push(fakeAgent({ id: 'daily-manager', name: '每日網路巡檢', ownership: 'system' }));
  const { page } = await new AgentsScreen(await openPage({ host })).open();
  const first = page.getByRole('grid').getByRole('row').nth(1);
  await first.getByText('Ask Ulmira', { exact: true }).waitFor();
  host.send('onSettingsChanged', { ...host.settings, uiLanguage: 'zh-TW' });
  await first.getByText('每日網路巡檢', { exact: true }).waitFor();
});

test('a name and its menu are seen together in a small window', async () => {
  const host = hostWithAgents();
  const size = { width: 560, height: 620 };
  const agents = await new AgentsScreen(await openPage({ host, size })).open();
  const row = agents.row('Ask Ulmira');
  for (const part of [
    row.getByText('Ask Ulmira', { exact: true }),
    row.getByRole('button', { name: 'More actions' }),
  ]) {
    const { x = -1, width = 0 } = (await part.boundingBox()) ?? {};
    expect(x).toBeGreaterThan(0);
    expect(x + width).toBeLessThan(560);
  }
});

test('a click that has only closed a list is not the first of a double click', async () => {
  const page = await openPage({ host: hostWithAgents() });
  const agents = await new AgentsScreen(page).open();
  const { x = 0, y = 0 } = (await agents.button('Manage schedules').boundingBox()) ?? {};
  await page.getByRole('combobox', { name: 'Filter Agent status' }).click();
  await page.getByRole('listbox').waitFor();
  await page.mouse.dblclick(x + 9, y + 9, { delay: 100 });
  await page.getByRole('dialog', { name: /^Schedules/ }).waitFor();
});

test('the keyboard stays in the page when the last agent in view is gone', async () => {
  const host = hostWithAgents();
  const agents = await new AgentsScreen(await openPage({ host })).open();
  await agents.page.getByLabel('Search Agents').fill('Talker');
  await agents.row('Ask Ulmira').waitFor({ state: 'detached' });
  await agents.row('Talker').focus();
  host.agents = host.agents.filter(({ id }) => id !== 'talker');
  host.send('onAgentStateChanged', { workspaceDirectory: null, agentId: 'talker', kind: 'deleted' });
  await agents.page.getByText('No Agents in this view.').waitFor();
  await agents.page.locator('[role=tabpanel]:focus').waitFor();
});

test('a deletion says why it was refused, and sends the revision that the user has seen', async () => {
  const host = hostWithAgents();
  host.answers['agents.delete'] = () => refusal('AGENT_CONFLICT', 'agents.delete');
  const agents = await new AgentsScreen(await openPage({ host })).open();
  await agents.choose('Reporter', 'Manage', 'Delete');
  await agents.button('Delete agent').click();
  await agents.page.getByRole('alert').getByText('Deletion could not be completed. Agent state').waitFor();
  const request = host.requests.find(({ operation }) => operation === 'agents.delete');
  expect(request?.input).toEqual({ agentId: 'reporter', expectedRevision: 4, confirm: true });
  await agents.button('Cancel').click();
  await agents.row('Reporter').waitFor();
});

const bundle: Data<'agents.import.preview'> = {
  digest: 'a'.repeat(64),
  name: 'Traveller',
  version: 3,
  connections: [{ id: 'c', label: 'Mail', connectorId: 'mail', capabilities: ['mail.read'], candidates: [] }],
  plugins: [
    { root: 'one', label: 'One', enabled: true, resolution: 'Copy as a new package; load only if selected here.' },
    { root: 'two', label: 'Two', enabled: false, resolution: 'Copy as a new package; load only if selected here.' },
  ],
  skills: [],
  bash: true,
  coding: { projectDirectory: '/project', packages: [], skills: [], extensions: [] },
  inputs: ['/logs/\u202etxt.exe'],
  ontologyAccess: 'read-write',
  notes: 'Notes',
};

test('an import takes over what the user has ticked, of the file that was reviewed', async () => {
  const host = hostWithAgents();
  const changed = 'Review this bundle before applying it. The file may have changed.';
  host.answers['agents.import.preview'] = () => bundle;
  host.answers['agents.import'] = () => refusal('AGENT_INVALID', 'agents.import', changed);
  const agents = await new AgentsScreen(await openPage({ host })).open();
  const { page } = agents;
  await agents.button('Import Agent').click();
  await page.getByLabel('Bundle file').fill('a.kestrov');
  await page.keyboard.press('Enter');
  await page.getByText('Use an absolute file path.').waitFor();
  await page.getByLabel('Bundle file').fill(' /a.kestrov ');
  await agents.button('Review import').click();
  await page.getByText('Enable Bash for this Agent (requested by source)').waitFor();
  await page.getByText('Source paths: /logs/[U+202E]txt.exe').waitFor();
  await photograph(page, host, 'agents-import');
  expect(await page.getByLabel('Two (source disabled; remains disabled)').isDisabled()).toBe(true);
  await page.getByLabel('One').check();
  await page.getByLabel('Let this Agent change the workspace ontology').check();
  await page.getByLabel('Destination input paths').fill('/new logs\n\n  /more ');
  await agents.button('Apply import').click();
  await page.getByRole('alert').getByText(changed).waitFor();
  expect(host.requests.find(({ operation }) => operation === 'agents.import')?.input).toEqual({
    path: '/a.kestrov',
    review: {
      ...{ digest: bundle.digest, connections: {}, plugins: ['one'] },
      ...{ bash: false, coding: null, inputs: ['/new logs', '/more'], ontologyAccess: 'read-write' },
    },
  });

  host.answers['agents.import'] = () => ({
    agentId: 'n',
    path: '',
    notesPath: '/n',
    checks: ['Sign in.'],
    message: 'Done',
  });
  await agents.button('Review import').click(); // the old review could only be refused again
  await agents.button('Apply import').click();
  await page.getByText('Sign in.').waitFor();
});

test('a schedule that is saved keeps nobody waiting for the list', async () => {
  const host = hostWithAgents();
  host.answers['schedules.create'] = (config) =>
    ({ ...config, state: 'enabled', nextRunAt: null, revision: 1 }) as never;
  const agents = await new AgentsScreen(await openPage({ host })).open();
  const { page } = agents;
  await agents.row('Reporter').getByRole('button', { name: 'No schedules' }).click();
  await agents.button('New schedule').click();
  await page.getByRole('form', { name: 'Schedule editor' }).waitFor();
  await photograph(page, host, 'agents-schedule');
  host.answers['schedules.list'] = () => new Promise(() => {});
  await page.keyboard.press('Enter'); // from the first field
  await page.getByText('Schedule created.').waitFor();
  await page.keyboard.press('Escape');
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0);
});
