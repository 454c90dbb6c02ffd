import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../tests/kit/browser.js';
import { FakeHost, refusal } from '../shared/bridge.fixture.js';
import { FakeProviders } from '../shared/providers.fixture.js';

/** The configuration as the user sees it: categories, and controls by the words beside them. */
class ConfigurationDialog {
  private constructor(
    readonly host: FakeHost,
    readonly providers: FakeProviders,
    readonly page: Page,
  ) {}

  static async open(host = new FakeHost()): Promise<ConfigurationDialog> {
    const providers = new FakeProviders(host);
    providers.keys.set('openrouter', 'sk-1');
    host.answers['provider.cache'] = () => ({ configured: host.settings.cache, targetId: 'dar-idovad', runtime: null });
    const page = await openPage({ host });
    await page.getByRole('tab', { name: 'Configuration' }).click();
    const dialog = new ConfigurationDialog(host, providers, page);
    await dialog.view.waitFor();
    return dialog;
  }

  get view() {
    return this.page.getByRole('dialog', { name: 'Configuration' });
  }

  show(category: string) {
    return this.view.getByRole('navigation', { name: 'Settings categories' }).getByText(category).click();
  }

  button(name: string) {
    return this.view.getByRole('button', { name, exact: true });
  }

  /** One of the three model profiles. */
  profile(name: string) {
    return this.view.getByRole('region', { name: `${name} profile` });
  }

  async choose(field: string, option: string, within = this.view) {
    await within.getByRole('combobox', { name: field }).click();
    await this.page.getByRole('option', { name: option, exact: true }).click();
  }

  get writes() {
    return this.host.requests.filter(({ operation }) => /update|configure/.test(operation)).map(({ input }) => input);
  }
}

const hasFocus = (element: Element) => element === document.activeElement;

test('saves what was edited in every category with one write', async () => {
  const dialog = await ConfigurationDialog.open();
  const { host, page, view } = dialog;
  await photograph(page, host, 'configuration');
  await view.getByLabel('Workspace name').fill('Lab');
  await view.getByLabel('Workspace folder').fill('/data/lab/');
  expect(await view.getByLabel('Output folder').getAttribute('placeholder')).toBe('/data/lab/output');
  await view.getByLabel('Workspace folder').fill('');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Escape');

  await dialog.show('Model provider');
  const low = dialog.profile('low');
  await dialog.choose('Provider', 'Anthropic', low);
  await low.getByLabel('Model').fill('opus');
  await dialog.choose('Model', 'claude-opus-4-6', low);
  await low.getByText('No credential for Anthropic.').waitFor();
  await photograph(page, host, 'configuration-models');
  const high = dialog.profile('high');
  await high.getByRole('button', { name: 'Make default' }).press('Enter'); // the button goes, the focus stays there
  expect(await high.evaluate((element) => element === document.activeElement)).toBe(true);
  await dialog.show('Background');
  await view.getByLabel('Lock when hidden').uncheck();
  await view.getByLabel('Notify when work fails').uncheck();
  await view.getByLabel('Notify when work fails').check();
  await photograph(page, host, 'configuration-background');
  await dialog.show('Execution');
  await view.getByLabel('Unlimited').uncheck();
  await dialog.choose('Cache warming', 'During runs and between follow-ups');
  await photograph(page, host, 'configuration-execution');
  await dialog.show('Advanced');
  await view.getByLabel('Agent avatars').uncheck();
  await photograph(page, host, 'configuration-advanced');

  const { desktop, cache, kivo, modelProfiles } = host.settings;
  expect(dialog.writes).toEqual([]);
  await dialog.button('Save').click();
  await view.waitFor({ state: 'detached' });
  expect(dialog.writes).toEqual([
    {
      workspaceName: 'Lab',
      modelProfiles: {
        ...modelProfiles,
        low: { provider: 'anthropic', model: 'claude-opus-4-6', thinkingLevel: 'off' },
      },
      defaultTier: 'high',
      desktop: { ...desktop, lockOnHide: false },
      executionTimeoutSeconds: 600,
      cache: { ...cache, warming: 'idle' },
      kivo: { ...kivo, avatars: false },
    },
  ]);
});

test('one value that cannot be saved refuses all of them, and the dialog stays as it is', async () => {
  const dialog = await ConfigurationDialog.open();
  const { host, page, view } = dialog;
  await view.getByLabel('Workspace name').fill('Lab');
  await dialog.show('Background');
  for (const minutes of ['', '2.5', '1441']) {
    await view.getByLabel('Hide after inactivity').fill(minutes);
    await dialog.button('Save').click();
    await view.getByRole('alert').getByText('a whole number of minutes from 0 to 1,440').waitFor();
  }
  await photograph(page, host, 'configuration-refused');
  await dialog.show('General');
  await dialog.button('Save').click();
  await expect.poll(() => view.getByLabel('Hide after inactivity').evaluate(hasFocus)).toBe(true);
  expect(dialog.writes).toEqual([]);
  await view.getByLabel('Hide after inactivity').fill('1440');
  await dialog.show('Execution');

  // While it saves nothing can be edited.
  let release = () => {};
  host.answers['settings.get'] = async () => {
    await new Promise<void>((resolve) => {
      release = resolve;
    });
    return refusal('INTERNAL_ERROR', 'settings.get');
  };
  await dialog.button('Save').click();
  await dialog.button('Saving…').waitFor();
  expect(await dialog.button('Cancel').isDisabled()).toBe(true);
  expect(await view.getByLabel('Hide after inactivity').isDisabled()).toBe(true);
  await view.getByRole('combobox', { name: 'Cache warming' }).click({ force: true });
  expect(await page.getByRole('option').count()).toBe(0);
  release();
  await view.getByRole('alert').getByText('The operation could not be completed.').waitFor();
  await dialog.button('Cancel').click();
  await view.waitFor({ state: 'detached' });
  expect(dialog.writes).toEqual([]);
});

test('what was being edited when the window closed is open again, without secrets', async () => {
  const dialog = await ConfigurationDialog.open();
  const { page, view } = dialog;
  await view.getByLabel('Workspace name').fill('Lab');
  await dialog.show('Model provider');
  await dialog.profile('high').getByRole('button', { name: 'Make default' }).click();
  await view.getByLabel('API key', { exact: true }).fill('sk-secret');
  await dialog.show('Background');
  await view.getByLabel('Hide after inactivity').fill('');
  await page.reload();
  await expect.poll(() => view.getByLabel('Hide after inactivity').inputValue()).toBe('');
  await view.getByLabel('Hide after inactivity').fill('5');
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain('sk-secret');
  await dialog.button('Save').click();
  await view.waitFor({ state: 'detached' });
  const desktop = { ...dialog.host.settings.desktop, autoHideMinutes: 5 };
  expect(dialog.writes).toEqual([{ workspaceName: 'Lab', defaultTier: 'high', desktop }]);

  await page.getByRole('tab', { name: 'Configuration' }).click();
  await view.getByLabel('Workspace name').fill('Not this');
  await dialog.button('Cancel').click();
  await view.waitFor({ state: 'detached' });
  await page.reload();
  await page.getByRole('tab', { name: 'Configuration' }).waitFor();
  expect(await view.count()).toBe(0);
});

test('what was not edited follows changes made elsewhere, and a category out of view asks for nothing', async () => {
  const dialog = await ConfigurationDialog.open();
  const { host, view } = dialog;
  expect(host.count('provider.cache') + host.count('provider.auth.status')).toBe(0);
  await view.getByLabel('Workspace name').fill('Mine');
  await dialog.show('Execution');
  await view.getByLabel('Unlimited').uncheck();
  await view.getByText('Ask Ulmira cache status').click();
  await view.getByText('No observed session yet.').waitFor();
  host.settings = {
    ...host.settings,
    workspaceName: 'Theirs',
    outputDirectory: '/data/out',
    executionTimeoutSeconds: 90,
  };
  host.send('onSettingsChanged', host.settings);
  await expect.poll(() => view.getByLabel('Time limit (seconds)').inputValue()).toBe('90');
  await dialog.show('General');
  expect(await view.getByLabel('Workspace name').inputValue()).toBe('Mine');
  expect(await view.getByLabel('Output folder').inputValue()).toBe('/data/out');
  await dialog.button('Save').click();
  await view.waitFor({ state: 'detached' });
  expect(dialog.writes).toEqual([{ workspaceName: 'Mine' }]);
});

test('the folder that is set becomes a workspace when the user asks for it', async () => {
  const host = new FakeHost();
  const { 'agents.list': listAgents } = host.answers;
  const detail = 'The workspace folder /data/lab is away.';
  host.answers['agents.list'] = () => refusal('AGENT_STORAGE_FAILED', 'agents.list', detail);
  host.settings = { ...host.settings, workspaceDirectory: '/data/lab' };
  const dialog = await ConfigurationDialog.open(host);
  const { page, view } = dialog;
  await view.getByLabel('Begin a new workspace in this folder').check();
  await photograph(page, host, 'configuration-away');
  Object.assign(host.answers, { 'agents.list': listAgents });
  await dialog.button('Save').click();
  await view.waitFor({ state: 'detached' });
  expect(dialog.writes).toEqual([{ workspaceDirectory: '/data/lab' }]);
  await page.getByRole('tab', { name: 'Agents' }).click();
  await page.getByText('Network Query').first().waitFor();
});

test('a key is saved, then tried, and a rejection tells what to do', async () => {
  const dialog = await ConfigurationDialog.open();
  const { host, providers, page, view } = dialog;
  await dialog.show('Model provider');
  await dialog.choose('API key provider', 'Anthropic');
  await view.getByText('No API key is saved for this provider.').waitFor();
  await expect.poll(() => view.getByLabel('Validation model').inputValue()).toBe('claude-haiku-4-5');
  expect(await dialog.button('Validate API key').isDisabled()).toBe(true);
  await view.getByLabel('API key', { exact: true }).fill(' sk-2 ');
  await page.keyboard.press('Enter');
  await view.getByRole('status').getByText('API key saved.').waitFor();
  await page.keyboard.press('Tab'); // goes on from the button, although that is closed now
  expect(await view.getByLabel('Validation model').evaluate((field) => field === document.activeElement)).toBe(true);
  expect(providers.keys.get('anthropic')).toBe('sk-2');

  providers.rejected = true;
  const before = host.count('provider.status');
  await dialog.button('Validate API key').click();
  await view.getByText('Create or reset the key in your provider account').waitFor();
  expect(host.count('provider.status')).toBe(before + 1);
  await photograph(page, host, 'configuration-rejected');
  await view.getByLabel('API key', { exact: true }).fill('sk-3');
  expect(await view.getByRole('alert').count()).toBe(0);
  expect(await dialog.button('Validate API key').isDisabled()).toBe(true); // the new key has to be saved first

  const medium = dialog.profile('medium');
  host.answers['provider.check'] = () => {
    const failure = refusal('MODEL_UNAVAILABLE', 'provider.check');
    return { ...failure, error: { ...failure.error, invalidParameters: ['provider', 'model'] } };
  };
  await medium.getByRole('button', { name: 'Test connection' }).click();
  await medium.getByRole('alert').getByText('then retry. Check provider and model.').waitFor();
});

test('a test notification that is refused says why', async () => {
  const dialog = await ConfigurationDialog.open();
  const { host, page, view } = dialog;
  host.desktop.trayAvailable = false;
  await dialog.show('Background');
  await view.getByText('Tray unavailable.').waitFor();
  host.answers['desktop.notification.test'] = () => refusal('RUNTIME_UNAVAILABLE', 'desktop.notification.test');
  await dialog.button('Send test notification').click();
  await view.getByRole('alert').waitFor();
  await photograph(page, host, 'configuration-notification');
  host.answers['desktop.notification.test'] = () => {
    host.desktop = { ...host.desktop, notificationStatus: 'shown' };
    return host.desktop;
  };
  await dialog.button('Send test notification').click();
  await view.getByText('Notification status: shown.').waitFor();
  expect(await view.getByRole('alert').count()).toBe(0);
});
