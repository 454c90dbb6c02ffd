import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../tests/kit/browser.js';
import type { RuntimeStatus } from '../../contracts/models/runtime-update.js';
import { FakeHost, refusal } from '../shared/bridge.fixture.js';

const idle: RuntimeStatus = {
  ...{ bundled: '1.4.0', current: '1.4.0', next: '1.4.0', previous: null, latest: null },
  ...{ updateAvailable: false, restartRequired: false, phase: 'idle', message: '' },
};

/** The card in the configuration, of a host whose runtime is in a state that can change. */
async function openCard() {
  const host = new FakeHost();
  const runtime = { status: idle, isLost: false };
  host.answers['pi.runtime.status'] = () =>
    runtime.isLost ? refusal('RUNTIME_UNAVAILABLE', 'pi.runtime.status', 'Not now.') : runtime.status;
  const page = await openPage({ host });
  await page.getByRole('tab', { name: 'Configuration' }).click();
  await page.getByRole('navigation', { name: 'Settings categories' }).getByText('Advanced').click();
  const card = page.getByRole('region', { name: 'Pi execution runtime' });
  /** The buttons that can be pressed. */
  const open = () => card.locator('button:not([aria-disabled])').allTextContents();
  return { host, page, card, open, runtime };
}

test('leads from the check of a release to the restart that applies it', async () => {
  const { host, page, card, open, runtime } = await openCard();
  await card.getByText('Not checked').waitFor();
  expect(await open()).toEqual(['Check Pi updates', 'Use bundled runtime']);
  host.answers['pi.runtime.check'] = () => {
    runtime.status = { ...idle, latest: '1.5.0', updateAvailable: true };
    return runtime.status;
  };
  host.answers['pi.runtime.install'] = ({ version }) => {
    runtime.status = { ...idle, latest: version, phase: 'installing' };
    return runtime.status;
  };
  await card.getByRole('button', { name: 'Check Pi updates' }).click();
  await card.getByText('1.5.0').waitFor();
  expect(await card.getByText('Pi is up to date.').count()).toBe(0);
  await card.getByRole('button', { name: 'Install checked version' }).click();
  await card.getByText('Pi runtime update in progress…').waitFor();
  expect(await open()).toEqual([]);
  const message = 'Pi is ready. Quit and reopen the app to apply it after your Agents finish.';
  runtime.status = { ...idle, next: '1.5.0', previous: '1.4.0', restartRequired: true, phase: 'ready', message };
  await card.getByText(message).waitFor();
  await card.getByText('Restart required').waitFor();
  await card.scrollIntoViewIfNeeded();
  await photograph(page, host, 'configuration-runtime');
  expect(await open()).toContain('Restore previous runtime');
});

test('a failure stays in view until the next button is pressed', async () => {
  const { host, card, runtime } = await openCard();
  await card.getByText('Not checked').waitFor();
  runtime.isLost = true;
  await card.getByRole('alert').getByText('Not now.').waitFor();
  runtime.isLost = false;
  runtime.status = { ...idle, latest: '1.4.0' };
  await card.getByText('Pi is up to date.').waitFor();
  expect(await card.getByRole('alert').count()).toBe(1);
  host.answers['pi.runtime.restore'] = () => idle;
  await card.getByRole('button', { name: 'Use bundled runtime' }).click();
  await card.getByRole('alert').waitFor({ state: 'detached' });
});
