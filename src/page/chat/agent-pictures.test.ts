import { expect, test } from 'vitest';
import { openPage } from '../../../tests/kit/browser.js';
import { ask } from '../shared/chat-target.js';
import { ChatHost } from './chat-host.fixture.js';
import { ChatScreen } from './chat-screen.fixture.js';

test.each([
  ['can read the mail of the user', ask.id, 'Load image'],
  ['can have its task from one with mail', 'create-agent', 'Load image'],
  ['nobody with an account has told anything', undefined, 'Retry image'], // it was tried, and no test reaches the web
])('an agent that %s: a picture of another host', async (_what, reader, button) => {
  const host = new ChatHost();
  if (reader) host.states[reader] = { allowedConnectionIds: ['c1'] };
  const text = '![Chart](https://pictures.example/chart.png?text=secret)';
  host.save(ask.id, 's1', [
    { id: 'u', role: 'user', text: 'Chart?' },
    { id: 'a', text, kind: 'reply', executionId: 'x', executionStatus: 'succeeded', resultOwner: true },
  ]);
  const { log } = new ChatScreen(await openPage({ host, mayFail: true }));
  await log.getByText('Chart', { exact: true }).waitFor();
  await expect.poll(() => log.getByRole('button', { name: button }).count()).toBe(1);
});
