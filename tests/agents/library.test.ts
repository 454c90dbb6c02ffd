import { join } from 'node:path';
import { expect, test } from 'vitest';
import { AgentsScreen } from '../../src/page/agents/agents-screen.fixture.js';
import { startDesktop } from '../kit/desktop.js';

test('the window and the command line change the same agent, and nobody writes over the other', async () => {
  const { application, window } = await openWindow();
  const { id, revision } = await application.ask('agents.create', { name: 'Reporter' }, 'reporter');
  const agents = await new AgentsScreen(window).open();
  const { page } = agents;
  await agents.choose('Reporter', 'Manage', 'Edit name and description');
  await application.ask('agents.update', { agentId: id, expectedRevision: revision, patch: { purpose: 'Reports' } });
  await page.getByLabel('Name').fill('Writer');
  await agents.button('Save').click();
  await page.getByRole('alert').getByText('Close and reopen to use the latest state.').waitFor();
  expect(await page.getByLabel('Name').inputValue()).toBe('Writer');
  await agents.button('Cancel').click();
  await agents.row('Reporter').getByText('Reports').waitFor();

  await agents.choose('Reporter', 'Manage', 'Edit name and description');
  await page.getByLabel('Name').fill('Writer');
  await agents.button('Save').click();
  await agents.row('Writer').getByText('Reports').waitFor();
});

test('whoever presses a star again and again is not told that somebody else has changed the agent', async () => {
  const { window } = await openWindow();
  const agents = await new AgentsScreen(window).open();
  await agents.button('Favorite Network Query').focus();
  for (let press = 0; press < 100; press++) await window.keyboard.press('Space');
  expect(await window.getByRole('alert').count()).toBe(0);
});

test('an agent with a schedule travels into a file and back', async () => {
  const { application, window } = await openWindow();
  await application.ask('agents.create', { name: 'Reporter', defaultTask: 'Report' }, 'reporter');
  const agents = await new AgentsScreen(window).open();
  const { page } = agents;
  await agents.row('Reporter').getByRole('button', { name: 'No schedules' }).click();
  await agents.button('New schedule').click();
  await agents.button('Create schedule').click();
  await page.getByText('Schedule created.').waitFor();
  await page.keyboard.press('Escape');
  await agents.row('Reporter').getByText('1 schedule · Next').waitFor();

  const file = join(application.directory, 'reporter.kestrov');
  await agents.choose('Reporter', 'Export Agent');
  await page.getByLabel('Bundle file').fill(file);
  await page.keyboard.press('Enter');
  await page.getByText('Export complete').waitFor();
  await page.keyboard.press('Escape');
  await agents.button('Import Agent').click();
  await page.getByLabel('Bundle file').fill(file);
  await page.keyboard.press('Enter');
  await agents.button('Apply import').click();
  await page.getByText('Import complete.').waitFor();
  await page.keyboard.press('Escape');
  await expect.poll(() => agents.row('Reporter').count(), { timeout: 10_000 }).toBe(2);
  expect((await application.ask('schedules.list')).schedules).toHaveLength(1); // which stays with its own agent
});

async function openWindow() {
  const desktop = await startDesktop();
  return { application: desktop.application, window: await desktop.window('Ulmira') };
}
