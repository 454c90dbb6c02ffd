import { expect, test } from 'vitest';
import { openChat } from './open-chat.js';

const report = (title: string) => ({
  schemaVersion: 1,
  title,
  source: { label: 'Log', reference: 'today', sample: false },
  spec: { root: 'note', elements: { note: { type: 'Text', props: { text: `${title}, in short.` } } } },
});

test('what an agent has made is in the conversation after a new start of its window, and among all files', async () => {
  const { chat, provider, desktop } = await openChat();
  const { page } = chat;
  provider.call('render_ui', { path: 'roses.ui.json', report: report('Roses') });
  provider.call('render_ui', { save: false, report: report('Thorns') });
  provider.say('Look.');
  await chat.send('Roses?');
  await chat.log.getByText('Look.').waitFor();
  await page.reload();
  const card = (title: string) => chat.log.getByRole('region', { name: title, exact: true });
  await card('Thorns').getByRole('button', { name: 'Save to Output' }).click();
  await card('Thorns').getByText('Saved to Output').waitFor();

  await card('Roses').getByRole('button', { name: 'Expand view' }).click();
  const viewer = page.getByRole('dialog', { name: 'Roses' });
  await viewer.getByText('Roses, in short.').waitFor();
  await viewer.getByRole('button', { name: 'Saved file details' }).click();
  await viewer.getByRole('button', { name: 'Open saved file' }).click();
  const sheet = page.getByRole('dialog', { name: 'roses.ui.json · Output' });
  await sheet.getByText('Roses, in short.').waitFor();
  await sheet.getByRole('button', { name: 'Open in new window' }).click();
  const window = await desktop.window('roses.ui.json — Output');
  await window.getByText('Roses, in short.').waitFor();
  await sheet.getByRole('button', { name: 'Close' }).click();

  await page.getByRole('tab', { name: 'Output' }).click();
  await page.getByRole('button', { name: 'View files' }).click();
  const pane = page.getByRole('region', { name: 'File preview' });
  await pane.getByText('Roses, in short.').waitFor();
  const files = page.getByRole('list', { name: 'Output files' }).getByRole('listitem');
  expect(await files.count()).toBe(1);

  provider.call('render_ui', { path: 'more.md', content: '# More' });
  provider.say('Done.');
  const target = { id: 'dar-idovad', name: 'Ask', kind: 'ask' } as const;
  const { sessionId: expectedSessionId } = await desktop.application.ask('agents.session', { agentId: target.id });
  await desktop.application.ask('execution.start', { target, prompt: 'More.', expectedSessionId });
  await expect.poll(() => files.count(), { timeout: 20_000 }).toBe(2); // while the preview stays
  await pane.getByText('Roses, in short.').waitFor();
});
