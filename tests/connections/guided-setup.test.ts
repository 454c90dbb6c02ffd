import { test } from 'vitest';
import { photograph } from '../kit/browser.js';
import { openLiveWindow } from './live-window.js';
import { openTracker } from './tracker.js';
import { openWorkingHost } from './working-host.js';

test('a command of the user is reviewed, signed in, allowed and tried, up to a result that the user accepts', async () => {
  const { data, home, provider, desktop, createAgent } = await openWorkingHost();
  const { definition } = await openTracker(home);
  const { hash } = await data('connectors.save', { definition, expectedRevision: 0 });
  await data('connectors.activate', { id: 'tracker', expectedRevision: 1, hash, confirm: true });
  const id = crypto.randomUUID();
  await data('connections.create', { id, connectorId: 'tracker', label: 'My tracker' });
  const connections = [{ connectionId: id, capabilities: ['connector.read'] }];
  await createAgent({ name: 'Writer', resourceSelection: { tools: [], plugins: [], skills: [], connections } });
  await data('connectors.save', { definition, expectedRevision: 2 }); // has to be reviewed again

  const { page, host } = await openLiveWindow(desktop);
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await page.getByRole('tab', { name: 'Resources' }).click();
  await button('Connect').press('Enter');
  await photograph(page, host, 'created-inactive');
  await button('Enable reviewed integration').press('Enter');
  await page.getByText('Integration enabled. Connect your account next.').waitFor();
  await button('Check sign-in').press('Enter');
  await page.getByText('Sign-in verified.').waitFor();
  await button('Allow').press('Enter');
  await button('Disallow').waitFor();
  await button('Check service access').press('Enter');
  await page.getByText('Some capabilities need a target-specific trial').waitFor();
  await photograph(page, host, 'created-active');

  await button('Guided setup').press('Enter');
  await page.getByLabel('Setup task').fill('List my items');
  await page.getByRole('combobox', { name: 'Setup assistant' }).press('Enter');
  await page.getByRole('option', { name: 'Writer' }).press('Enter');
  await photograph(page, host, 'guide-new');
  await button('Start setup guide').press('Enter');
  provider.script([{ call: 'connector_read', arguments: { id, operation: 'items' } }], [{ text: 'One item: First.' }]);
  await button('Try the task').press('Enter');
  await page.getByText('One item: First.').waitFor();

  await page.getByRole('tab', { name: 'Resources' }).click();
  await button('Refresh trial results').press('Enter');
  await page.getByRole('combobox', { name: 'Completed trial' }).press('Enter');
  await page.getByRole('option').last().press('Enter');
  await button('Review result').press('Enter');
  await page.getByRole('region', { name: 'Answer preview' }).getByText('One item: First.').waitFor();
  await photograph(page, host, 'guide-result');
  await button('This result meets my task').press('Enter');
  await button('Save and enable setup').press('Enter');
  await page.getByRole('status').getByText('complete', { exact: true }).waitFor();
  await photograph(page, host, 'guide-complete');
});
