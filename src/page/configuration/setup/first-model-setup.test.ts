import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../../tests/kit/browser.js';
import { FakeHost } from '../../shared/bridge.fixture.js';
import { FakeProviders } from '../../shared/providers.fixture.js';

async function openSetup() {
  const host = new FakeHost();
  const providers = new FakeProviders(host);
  const page = await openPage({ host });
  const setup = page.getByRole('region', { name: 'First model setup' });
  return { host, providers, page, setup, button: (name: string) => setup.getByRole('button', { name }) };
}

const hasFocus = (control: Locator) => control.evaluate((element) => element === document.activeElement);
const focused = (control: Locator) => expect.poll(() => hasFocus(control)).toBe(true);

/** As the user does, who sees where the focus is. */
async function tabTo(page: Page, control: Locator) {
  await control.waitFor();
  for (let steps = 0; steps < 20 && !(await hasFocus(control)); steps++) await page.keyboard.press('Tab');
  await focused(control);
}

test('a newcomer gets to a model with the keyboard alone', async () => {
  const { host, providers, page, setup, button } = await openSetup();
  await tabTo(page, button('Use an API key'));
  await photograph(page, host, 'setup');
  await page.keyboard.press('Enter');
  await tabTo(page, setup.getByLabel('API key'));
  await photograph(page, host, 'setup-key');
  await page.keyboard.type('sk-1');
  await page.keyboard.press('Enter');

  await focused(button('Test connection'));
  providers.rejected = true;
  await page.keyboard.press('Enter');
  await setup.getByRole('alert').getByText('The model provider rejected the credential.').waitFor();
  await photograph(page, host, 'setup-rejected');
  providers.rejected = false;
  await focused(button('Test connection'));
  await page.keyboard.press('Enter');

  await focused(button('Start chatting'));
  await photograph(page, host, 'setup-done');
  await page.keyboard.press('Enter');
  await setup.waitFor({ state: 'detached' });
  expect(host.settings.defaultTier).toBe('medium');
  expect(providers.status().ready).toBe(true);
});

test('another model is found by a part of its name', async () => {
  const { host, page, setup, button } = await openSetup();
  await button('Use an API key').click();
  await setup.getByLabel('API key').fill('sk-1');
  const model = setup.getByRole('combobox', { name: 'Model' });
  await expect.poll(() => model.inputValue()).toBe('anthropic/claude-haiku-4.5');
  await model.click();
  expect(await setup.getByRole('option').count()).toBe(4); // all of them, although the field holds one
  await photograph(page, host, 'setup-models');
  await page.keyboard.type('GPT-5-m');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  expect(await model.inputValue()).toBe('openai/gpt-5-mini');
  await model.dblclick();
  await page.keyboard.type('mini'); // replaces the last word alone
  expect(await model.inputValue()).toBe('openai/gpt-5-mini');
  expect(host.count('provider.configure')).toBe(0); // Enter has picked, and not saved
  await page.keyboard.press('Enter');
  await focused(button('Test connection'));
  expect(host.settings.modelProfiles.medium.model).toBe('openai/gpt-5-mini');
});

test('a subscription is signed in to in the browser, which can be called off', async () => {
  const { host, providers, page, setup, button } = await openSetup();
  const loginId = crypto.randomUUID();
  host.answers['provider.auth.login'] = () => {
    const url = 'https://auth.example.com/oauth/authorize?response_type=code&client_id=app_EMoamEEZ73f0CkXaXp7hrann';
    const message = 'Complete Codex sign-in in your browser. You can cancel here.';
    const attempt = { loginId, promptId: crypto.randomUUID(), url, userCode: 'ABCD-1234', message };
    providers.auth = { ...providers.auth, state: 'waiting', ...attempt };
    return providers.auth;
  };
  host.answers['provider.auth.cancel'] = () => {
    const message = 'Sign-in cancelled or timed out.';
    providers.auth = { ...providers.auth, state: 'cancelled', url: null, userCode: null, promptId: null, message };
    return providers.auth;
  };
  await button('Use a ChatGPT subscription').click();
  expect(await button('Save connection and model').isDisabled()).toBe(true);
  await button('Sign in with ChatGPT').dblclick(); // the second click must not hit what has come in its place
  await setup.getByText('ABCD-1234').waitFor();
  await photograph(page, host, 'setup-sign-in');
  await button('Cancel sign-in').click();
  await setup.getByRole('status').getByText('Sign-in cancelled').waitFor();

  await button('Sign in with ChatGPT').click();
  await setup.getByText('ABCD-1234').waitFor();
  providers.auth = { ...providers.auth, state: 'succeeded', signedIn: true, message: 'Signed in.' };
  await setup.getByRole('status').getByText('Signed in.').waitFor();
  await button('Save connection and model').click();
  await focused(button('Test connection'));
  expect(host.settings.modelProfiles.medium).toEqual({
    provider: 'openai-codex',
    model: 'gpt-5.4',
    thinkingLevel: 'off',
  });
});
