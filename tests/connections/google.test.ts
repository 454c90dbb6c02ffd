import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { findGoogleClient } from '../../src/connections/google/client-file.js';
import { installedGoogle } from '../../src/connections/google/installed-google.js';
import { photograph } from '../kit/browser.js';
import { ben, startGoogle } from '../kit/google.js';
import { openLiveWindow } from './live-window.js';
import { openWorkingHost } from './working-host.js';

/** The window of a user, whose browser shows the pages of a stand-in for Google. */
async function openGoogleHost() {
  const google = await startGoogle();
  const directory = await mkdtemp(join(tmpdir(), 'google-'));
  onTestFinished(() => rm(directory, { recursive: true }));
  vi.stubEnv('RURAVO_GOOGLE_API_URL', google.origin);
  vi.stubEnv('RURAVO_GOOGLE_CLIENT', await google.writeClient(join(directory, 'client.json')));
  const client = (await findGoogleClient(directory)) ?? null;
  const pages: string[] = [];
  const openWebPage = async (address: string) => void pages.push(address);
  const adapter = installedGoogle({ client, directory, openWebPage });
  const working = await openWorkingHost({ outside: adapter ? { google: adapter } : {} });
  const { page, host } = await openLiveWindow(working.desktop);
  await page.getByRole('tab', { name: 'Resources' }).click();
  return {
    ...{ ...working, google, page, host },
    press: (name: string) => page.getByRole('button', { name, exact: true, disabled: false }).press('Enter'),
    /** The user does this on the page that was opened last. */
    consent: async (how?: Parameters<typeof google.consent>[1]) => {
      await page.getByText('Finish signing in in your browser.').waitFor();
      await google.consent(pages.at(-1) ?? '', how);
    },
  };
}

test('an account is added in the window, and an agent answers from its mail, its calendar and a shared drive', async () => {
  const { google, page, host, press, consent, data, provider, createAgent, begin, ended } = await openGoogleHost();
  await press('Add Google account');
  await press('Sign in with Google');
  await photograph(page, host, 'google-live-waiting');
  await consent({ without: ['drive.readonly'] });
  await page.getByRole('heading', { name: 'ana@north.example' }).waitFor();
  await press('Service status & maintenance');
  await press('Check services');
  await page.getByText('Permission needed').waitFor();
  await photograph(page, host, 'google-live-checked');

  const { connections } = await data('connections.list');
  const { id } = connections[0];
  const capabilities = ['drive.read'];
  await data('connections.connect', { id, connectorId: 'google-workspace', agentId: 'dar-idovad', capabilities });
  await consent();
  await vi.waitFor(async () => {
    const { state } = await data('connections.connect', {
      ...{ id, connectorId: 'google-workspace', agentId: 'dar-idovad' },
      capabilities: ['gmail.read', 'calendar.read', 'drive.read'],
    });
    expect(state).toMatchObject({ authenticated: true, missingPermissions: [], nextAction: 'approve' });
  });
  await page.getByRole('checkbox', { name: 'Read Drive' }).waitFor();
  await press('Allow');
  await page.getByRole('button', { name: 'Disallow' }).waitFor();

  const all = [{ connectionId: id, capabilities: ['gmail.read', 'calendar.read', 'drive.read'] }];
  const agentId = await createAgent({
    ...{ name: 'Writer', enabledConnectors: ['google-workspace'] },
    resourceSelection: { tools: [], plugins: [], skills: [], connections: all },
  });
  const read = (name: string, input: object) => [{ call: `google_${name}`, arguments: { id, ...input } }];
  const week = { timeMin: '2027-01-04T00:00:00+01:00', timeMax: '2027-01-11T00:00:00+01:00' };
  provider.script(
    read('gmail_search', { limit: 1 }),
    read('gmail_message', { messageId: 'm1' }),
    read('calendar_events', week),
    read('drive_content', { fileId: 'd1' }),
    [{ text: 'It costs 4,200 euros.' }],
  );
  expect(await ended(await begin(agentId, 'What does the harbour cost?'))).toMatchObject({ status: 'succeeded' });
  const heard = provider.requests.at(-1)?.messages.filter(({ role }) => role === 'tool') ?? [];
  expect(heard.map(({ text }) => text)).toEqual([
    expect.stringContaining('Offer for the harbour'),
    expect.stringContaining('4,200 euros'),
    expect.stringContaining('Dentist'),
    expect.stringContaining('open the harbour in May'),
  ]);

  google.expire({ forGood: true });
  provider.script(read('gmail_search', { query: 'Minutes' }), [{ text: 'I cannot read it.' }]);
  await ended(await begin(agentId, 'And the minutes?'));
  expect(provider.requests.at(-1)?.messages.at(-1)?.text).toContain('The user has to sign in again');
  provider.say('Still not.');
  await ended(await begin(agentId, 'And now?'));
  expect(JSON.stringify(provider.requests.at(-1)?.body)).toContain('Sign in again to restore');
});

test('only the same person signs in again, and a withdrawn sign-in is told', async () => {
  const { page, host, press, consent, data, google } = await openGoogleHost();
  await press('Add Google account');
  await press('Sign in with Google');
  await consent();
  await page.getByRole('heading', { name: 'ana@north.example' }).waitFor();
  google.expire({ forGood: true });
  await press('Service status & maintenance');
  await press('Check services');
  await press('Sign in with Google');
  await consent({ person: ben });
  await page.getByText('Sign-in was not completed. Try again.').waitFor();
  await press('Connection details');
  await page.getByText('identity-mismatch').waitFor();
  await photograph(page, host, 'google-live-stranger');
  const { connections } = await data('connections.list');
  expect(connections).toMatchObject([{ auth: 'needs-login', accountEmail: 'ana@north.example' }]);
});
