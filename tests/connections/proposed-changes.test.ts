import { writeFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { openTestHost } from '../../src/host/host.fixture.js';
import { photograph } from '../kit/browser.js';
import { openLiveWindow } from './live-window.js';
import { openTracker } from './tracker.js';

test('the user signs in with a token, and carries out once what an agent has proposed', async () => {
  const { data, desktop, directory } = await openTestHost();
  const tracker = await openTracker(directory);
  const auth = { ...tracker.definition.auth, kind: 'env', key: 'TRACKER_TOKEN', instructions: 'Make a token.' };
  const definition = { ...tracker.definition, auth: { ...auth, command: undefined } };
  const { hash } = await data('connectors.save', { definition, expectedRevision: 0 });
  await data('connectors.activate', { id: 'tracker', expectedRevision: 1, hash, confirm: true });
  const connectionId = crypto.randomUUID();
  await data('connections.create', { id: connectionId, connectorId: 'tracker', label: 'My tracker' });

  const { page, host } = await openLiveWindow(desktop);
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const credential = page.getByLabel('Connection credential');
  await page.getByRole('tab', { name: 'Resources' }).click();
  await button('Connect').press('Enter');
  await button('Check sign-in').press('Enter');
  await page.getByRole('alert').getByText('needs-login').waitFor();
  await credential.fill('x'.repeat(4_001));
  await credential.press('Enter');
  await page.getByRole('alert').getByText('missing, unknown, or invalid fields').waitFor();
  expect(await credential.inputValue()).toBe('');
  await credential.fill('secret token');
  await credential.press('Enter');
  await page.getByRole('status').getByText('Credential saved securely.').waitFor();
  expect(await credential.inputValue()).toBe('');
  await button('Check sign-in').press('Enter');
  await page.getByRole('status').getByText('Sign-in verified.').waitFor();
  await button('Allow').press('Enter');
  await button('Disallow').waitFor();

  const titles = Array.from({ length: 12 }, (_, place) => `Item ${place + 1}`);
  for (const title of titles) {
    const change = { id: crypto.randomUUID(), connectionId, operation: 'add', purpose: `Add ${title}` };
    await data('connections.changes.prepare', { ...change, parameters: { title } });
  }
  await button('Refresh proposed changes').press('Enter');
  const changes = page.getByRole('region', { name: 'Proposed changes' }).getByRole('article');
  await changes.nth(11).waitFor();
  expect(await changes.evaluateAll((all) => all.map((each) => each.ariaLabel))).toEqual(
    titles.map((title) => `Add ${title}`),
  );
  await photograph(page, host, 'changes');
  const execute = changes.first().getByRole('button', { name: 'Execute this reviewed change' });
  await execute.press('Enter');
  await changes.first().getByText('succeeded').waitFor();
  await changes.first().getByText('Provider receipt: cli:tracker').waitFor();
  expect([await execute.count(), await tracker.titles()]).toEqual([0, ['First', 'Item 1']]);
  expect(await changes.first().evaluate((change) => change === document.activeElement)).toBe(true);

  await writeFile(`${directory}/tracker.json`, '{"user":"ada","titles":null}'); // its command breaks down at the change
  await changes.nth(1).getByRole('button').press('Enter');
  await changes.nth(1).getByText('The outcome is uncertain.').waitFor();
  expect(await changes.nth(1).getByRole('button').count()).toBe(0);

  await writeFile(`${directory}/tracker.json`, '{"user":"eve","titles":[]}');
  await changes.nth(2).getByRole('button').press('Enter');
  const reason = page.getByRole('alert').getByText('connection-changed');
  await reason.waitFor();
  await button('Allow').waitFor(); // the page has followed, and still says why
  expect(await reason.isVisible()).toBe(true);
  await photograph(page, host, 'changes-made');
});
