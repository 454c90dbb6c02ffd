/*
 * Drives the settings dialog in a real browser page against a host kept in memory, and checks both
 * what is shown and which updates reach that host. The helper class opens the dialog by way of the
 * agents screen and wraps the steps the tests share. Each test makes its own host and may replace
 * some of its answers before the dialog opens or before the step that needs them. The agent starts
 * at revision 4, which the expected revisions below build on.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../../tests/kit/browser.js';
import { refusal } from '../../shared/bridge.fixture.js';
import { AgentsScreen } from '../agents-screen.fixture.js';
import { AgentHost, agentId } from './agent-host.fixture.js';

/** The settings of an agent as a person sees them, opened from its row. */
class SettingsDialog {
  /**
   * Private, so that a dialog is had only through open, which has already led the page to it.
   */
  private constructor(
    readonly host: AgentHost,
    readonly page: Page,
  ) {}

  /**
   * A test that needs other answers or inputs passes its own host. The default is made anew for
   * each call, so tests share no state.
   */
  static async open(host = new AgentHost(), name = 'Uplinks'): Promise<SettingsDialog> {
    const page = await openPage({ host });
    const agents = await new AgentsScreen(page).open();
    await agents.choose(name, 'Settings');
    return new SettingsDialog(host, page);
  }

  /**
   * A locator is looked up afresh at each use, so it stays valid when the dialog renders again.
   * The pattern matches just the start of the name because the agent's name follows.
   */
  get view() {
    return this.page.getByRole('dialog', { name: /^Settings for/ });
  }

  show(category: string) {
    return this.view.getByRole('navigation', { name: 'Settings categories' }).getByText(category).click();
  }

  /**
   * The options are sought on the whole page and not within the dialog, so they are found wherever
   * the open list is placed.
   */
  async choose(field: string, option: string | RegExp) {
    await this.view.getByRole('combobox', { name: field }).click();
    await this.page.getByRole('option', { name: option }).click();
  }

  /**
   * Without exact, the name would also match other buttons that merely contain the word, and
   * Playwright refuses to click when several match.
   */
  save() {
    return this.view.getByRole('button', { name: 'Save', exact: true }).click();
  }

  /**
   * Waits until the dialog has left the document, which is how the tests know that saving went
   * through.
   */
  closed() {
    return this.view.waitFor({ state: 'detached' });
  }
}

/**
 * Handed to evaluate and so run inside the page, where it can use nothing from the scope of this
 * file.
 */
const hasFocus = (element: Element) => element === document.activeElement;

// Edits are spread over the categories, so this also shows that a draft outlives the switch to
// another category. At the end exactly one update may have arrived, with everything in its patch.
test('saves what was edited in every category with one change', async () => {
  const dialog = await SettingsDialog.open();
  const { host, page, view } = dialog;
  await view.getByLabel('Start a new session').check();
  await photograph(page, host, 'settings-general');
  await dialog.show('Instructions and task');
  await view.getByRole('region', { name: 'Instructions' }).getByText('Compare uplinks').first().waitFor();
  await photograph(page, host, 'settings-instructions');
  await dialog.show('Model settings');
  await dialog.choose('Profile for Uplinks', /^high/);
  await photograph(page, host, 'settings-model');

  await dialog.show('Skills');
  await view.getByLabel('Cable tester', { exact: true }).check();
  await view.getByText('CLI execution permission missing').waitFor();
  await dialog.choose('Cable tester version', /^1 · /);
  await view.getByRole('button', { name: 'Uplink reader' }).click();
  await view.getByText('Reads uplinks.').waitFor();
  await view.getByRole('button', { name: 'Supporting files (1)' }).click();
  await view.getByRole('button', { name: 'read.py' }).click();
  await view.getByText('print(1)').waitFor();
  await view.getByRole('button', { name: 'broken' }).click(); // its head is, its text is not
  await view.getByText('Still readable.').waitFor();
  await photograph(page, host, 'settings-skills');

  await dialog.show('Tools and permissions');
  await view.getByLabel('Enable Bash').check();
  await view.getByLabel('Write files').uncheck();
  await photograph(page, host, 'settings-tools');
  const path = view.getByLabel('Folder or file path');
  // The first text has to arrive trimmed and the blank one must add nothing. The second is taken
  // off again below, by a click that needs exactly one such row, so the patch ends up with just
  // '/data/new'.
  for (const text of [' /data/new ', '/data/syslog', '  ']) {
    await path.fill(text);
    await path.press('Enter');
  }
  await view.getByRole('button', { name: 'Remove /data/syslog' }).click();
  await photograph(page, host, 'settings-inputs');
  await dialog.show('Accounts');
  await view.getByLabel('noc@example.com', { exact: true }).check();
  await view.getByLabel('Read Drive').uncheck();
  await photograph(page, host, 'settings-accounts');
  await dialog.show('Advanced and diagnostics');
  await view.getByRole('button', { name: 'Workspace ontology' }).click();
  await view.getByText('7 entities across 2 domains').waitFor();
  await view.getByText('site-diagnostics: 7 entities (device: 5, site: 2)').waitFor();
  await view.getByText('flow: 0 entities (available kinds: a, b, c, d, e…)').waitFor();
  await dialog.choose('Ontology access bundle', /^Disabled/);
  await view.getByRole('button', { name: 'Local project development' }).click();
  await view.getByLabel('Enable local project').check();
  // Relative on purpose: the first Save has to be refused because of it.
  await view.getByLabel('Project directory').fill('projects/uplinks');
  await photograph(page, host, 'settings-advanced');
  await dialog.save();
  await view.getByRole('alert').getByText('Select an absolute project directory.').waitFor();
  // One field that breaks a rule holds back the whole change, including the edits that are valid.
  expect(host.updates).toEqual([]);
  // Polled, because the focus may reach the field only after the alert has appeared.
  await expect.poll(() => view.getByLabel('Project directory').evaluate(hasFocus)).toBe(true);
  await view.getByLabel('Project directory').fill('/projects/uplinks');
  // Blank lines and the spaces around the name have to vanish, which leaves one package in the
  // patch.
  await view.getByLabel('Pi packages').fill('\n npm:pi-tools \n\n');
  await dialog.save();
  await dialog.closed();

  const { skills, connections } = host.catalog;
  // The patch names the changed settings only. Version 1 of the second skill was chosen, and with
  // Drive unchecked the account keeps 'mail.read' alone. The tools are checked just for the
  // absence of 'write', so the host's other tools may change without breaking this.
  expect(host.updates).toEqual([
    {
      agentId,
      expectedRevision: 4,
      patch: {
        new: true,
        tier: 'high',
        bash: true,
        inputs: ['/data/new'],
        ontologyAccess: 'none',
        coding: { projectDirectory: '/projects/uplinks', packages: ['npm:pi-tools'], skills: [], extensions: [] },
        enabledConnectors: ['google'],
        resourceSelection: {
          tools: expect.not.arrayContaining(['write']),
          plugins: [],
          skills: [{ id: skills[1]?.id, version: skills[1]?.versions[0]?.version }],
          connections: [{ connectionId: connections[0]?.id, capabilities: ['mail.read'] }],
        },
      },
    },
  ]);
});

// Two people edit the same agent from the same revision. Neither the change made elsewhere nor the
// local edits may get lost.
test('tells of a change made elsewhere, and saves both', async () => {
  const dialog = await SettingsDialog.open();
  const { host, view } = dialog;
  await dialog.show('Tools and permissions');
  const path = view.getByLabel('Folder or file path');
  await path.fill('/data/mine');
  await path.press('Enter');
  await view.getByLabel('Write files').uncheck();

  const resourceSelection = { tools: ['read', 'write'], plugins: [], skills: [], connections: [] };
  // This goes straight to the host while the dialog still holds revision 4, so the dialog's own
  // Save is refused as out of date.
  host.update({ agentId, expectedRevision: 4, patch: { inputs: ['/data/syslog', '/data/theirs'], resourceSelection } });
  await dialog.save();
  await view.getByRole('alert').getByText('Agent changed.').waitFor();
  await view.getByText('This Agent was changed elsewhere.').waitFor();
  // Reloading brings in the other list and applies the local edits to it again, so both paths show
  // before anything is saved.
  await view.getByRole('button', { name: 'Reload details' }).click();
  await view.getByText('/data/theirs').waitFor();
  await view.getByText('/data/mine').waitFor();
  expect(await view.getByRole('alert').count()).toBe(0);
  await dialog.save();
  await dialog.closed();
  // The added path comes after those of the other change. Of the tools set elsewhere, 'read' and
  // 'write', the local unchecking takes away 'write' and leaves 'read'.
  expect(host.agents.at(-1)).toMatchObject({
    inputs: ['/data/syslog', '/data/theirs', '/data/mine'],
    resourceSelection: { tools: ['read'] },
  });
});

test('a new avatar is asked for once everything is saved, and only that is tried again', async () => {
  const dialog = await SettingsDialog.open();
  const { host, page, view } = dialog;
  // Used up in order: the first request for an avatar fails with a reason, the second succeeds.
  const answers = [
    { refreshed: false, reason: 'kivo-not-configured' as const },
    { refreshed: true, reason: null },
  ];
  // Saving has raised the revision from 4 to 5 by the time the avatar is asked for. A request that
  // still carried the old revision would get the conflict, and the alert expected below would not
  // appear.
  host.answers['agents.refreshIcon'] = ({ expectedRevision }) =>
    expectedRevision === 5
      ? { agentId, revision: 5, icon: null, ...(answers.shift() ?? { refreshed: true, reason: null }) }
      : refusal('AGENT_CONFLICT', 'agents.refreshIcon');
  await view.getByLabel('Start a new session').check();
  await view.getByLabel('Regenerate avatar').check();
  await page.keyboard.press('Escape'); // only the buttons end it
  await dialog.save();
  await view
    .getByRole('alert')
    .getByText(/^Settings saved\. .*Avatar unchanged\. Enable Agent avatars/)
    .waitFor();
  // The settings are stored by now, so they are closed to editing while the avatar is still to be
  // settled.
  expect(await view.getByLabel('Start a new session').isDisabled()).toBe(true);
  await dialog.save();
  await dialog.closed();
  // One update but two requests for the avatar: the second Save did not send the settings again.
  expect([host.updates.length, host.count('agents.refreshIcon')]).toEqual([1, 2]);
});

test('an agent that changes while it is read is read again, and one that is gone takes its settings along', async () => {
  const host = new AgentHost();
  // The usual answer is kept under another name, because the replacement still calls it after
  // touching the agent.
  const { 'tools.status': status } = host.answers;
  host.answers['tools.status'] = (input) => {
    const [agent] = host.agents.slice(-1);
    // The revision moves while the details are being read, so the parts read no longer belong
    // together. It moves only from 4 to 5, so the reload finds a steady agent and succeeds.
    if (agent && agent.revision === 4) agent.revision++;
    return status?.(input) ?? refusal('INTERNAL_ERROR', 'tools.status');
  };
  const dialog = await SettingsDialog.open(host);
  const { page, view } = dialog;
  await view.getByRole('alert').waitFor();
  await photograph(page, host, 'settings-failed');
  // With no details to edit there is nothing that could be saved, so the button stays closed until
  // a reload works.
  expect(await view.getByRole('button', { name: 'Save', exact: true }).isDisabled()).toBe(true);
  await view.getByRole('button', { name: 'Reload details' }).click();
  await view.getByLabel('Start a new session').waitFor();

  host.agents.pop();
  // No button is pressed here: the news that the agent is gone has to close the dialog by itself.
  host.send('onAgentStateChanged', { workspaceDirectory: '', agentId, kind: 'deleted' });
  await dialog.closed();
});

test('of several paths that are picked, as many are added as there is room for', async () => {
  // 28 paths, '/data/0' to '/data/27', leave room for two more.
  const host = new AgentHost({ inputs: Array.from({ length: 28 }, (_, index) => `/data/${index}`) });
  // The first of the four is listed already and must not take up room. That leaves three fresh
  // ones for two places, so '/new/3' is turned away.
  host.object.pickPaths = async () => ['/data/0', '/new/1', '/new/2', '/new/3'];
  const dialog = await SettingsDialog.open(host);
  const { view } = dialog;
  await dialog.show('Tools and permissions');
  await view.getByRole('button', { name: 'Add folder…' }).click();
  await view.getByRole('alert').getByText('at most 30 input paths').waitFor();
  const paths = view.getByRole('list', { name: 'Allowed input paths' }).getByRole('listitem');
  // From index 27 on there is the last of the old paths, followed by the two that still fitted in
  // the order they were picked.
  expect((await paths.allTextContents()).slice(27)).toEqual(['/data/27', '/new/1', '/new/2']);
  expect(await view.getByRole('button', { name: 'Add file…' }).isDisabled()).toBe(true);
});

// Save is still offered, but with nothing edited it closes the dialog without sending an update.
test('a system agent shows what is closed to its users', async () => {
  const dialog = await SettingsDialog.open(new AgentHost(), 'Network Query');
  const { view } = dialog;
  await view.getByText('System agent · protected definition and avatar').waitFor();
  expect(await view.getByLabel('Regenerate avatar').count()).toBe(0);
  await dialog.show('Advanced and diagnostics');
  await view.getByText('Managed by the system Agent.').waitFor();
  await dialog.save();
  await dialog.closed();
  expect(dialog.host.updates).toEqual([]);
});
