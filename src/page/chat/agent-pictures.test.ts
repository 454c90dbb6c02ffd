import { expect, test } from 'vitest';
import { openPage } from '../../../tests/kit/browser.js';
import { ask } from '../shared/chat-target.js';
import { ChatHost } from './chat-host.fixture.js';
import { ChatScreen } from './chat-screen.fixture.js';

const text = '![Chart](https://pictures.example/chart.png?text=secret)';

test.each<[string, true | undefined, string]>([
  ['holds mail of the user, which nobody may read any more', true, 'Load image'],
  ['holds none, though another agent can read mail', undefined, 'Retry image'], // it was tried, and no test reaches the web
])('a conversation that %s: a picture of another host', async (_what, hasSeenAccounts, button) => {
  const host = new ChatHost();
  host.hasSeenAccounts = hasSeenAccounts;
  if (!hasSeenAccounts) host.states['create-agent'] = { allowedConnectionIds: ['c1'] };
  host.save(ask.id, 's1', [
    { id: 'u', role: 'user', text: 'Chart?' },
    { id: 'a', text, kind: 'reply', executionId: 'x', executionStatus: 'succeeded', resultOwner: true },
  ]);
  const { log } = new ChatScreen(await openPage({ host, mayFail: true }));
  await log.getByText('Chart', { exact: true }).waitFor();
  await expect.poll(() => log.getByRole('button', { name: button }).count()).toBe(1);
});

test('a picture waits while nobody knows what its turn has read', async () => {
  const host = new ChatHost();
  host.states['create-agent'] = { allowedConnectionIds: ['c1'] }; // can have planned the task
  const screen = new ChatScreen(await openPage({ host, mayFail: true }));
  const { log } = screen;
  await screen.send('Chart?');
  await expect.poll(() => host.outcomes.size).toBe(1);
  host.say({ type: 'text', delta: text });
  await log.getByRole('button', { name: 'Load image' }).waitFor();
  host.hasSeenAccounts = true;
  host.save(ask.id, 's1', [
    { id: 'u', role: 'user', text: 'Chart?', executionId: 'e1' },
    { id: 'a', text, kind: 'reply', executionId: 'e1', executionStatus: 'succeeded', resultOwner: true },
  ]);
  host.states['create-agent'] = { allowedConnectionIds: [] };
  host.end('completed');
  await expect
    .poll(() => host.requests.filter(({ operation }) => operation === 'sessions.read').length)
    .toBeGreaterThan(2);
  expect(await log.getByRole('button', { name: 'Load image' }).count()).toBe(1);
});
