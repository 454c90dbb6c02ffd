import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeAll, expect, test, vi } from 'vitest';
import { describeWith, scratch, start, startBus } from '../../src/platform/programs.fixture.js';
import { startDesktop } from '../kit/desktop.js';
import { startGoogle } from '../kit/google.js';

// The real application, with a real keychain and a browser that writes down what it is to show.
describeWith(['dbus-daemon', 'gnome-keyring-daemon', 'xdg-open'], 'a sign-in at Google', () => {
  let home: string;
  let bus: string;
  beforeAll(async () => {
    home = await scratch();
    bus = await startBus();
    for (const [name, value] of Object.entries({ HOME: home, XDG_DATA_HOME: home, DBUS_SESSION_BUS_ADDRESS: bus })) {
      vi.stubEnv(name, value);
    }
    void start('gnome-keyring-daemon', ['--unlock', '--foreground', '--components=secrets'], 'password');
    await writeFile(join(home, 'browser'), `#!/bin/sh\nprintf '%s\\n' "$1" >> '${home}/pages'\n`, { mode: 0o755 });
  });

  test('is known after the application was killed, and the next one succeeds', async () => {
    const google = await startGoogle();
    const { application, ...desktop } = await startProgram(google);
    const page = await desktop.window();
    await page.getByRole('tab', { name: 'Resources' }).click();
    await page.getByRole('button', { name: 'Add Google account' }).click();
    const signIn = () => page.getByRole('button', { name: 'Sign in with Google', exact: true }).click();
    await signIn();
    await page.getByText('Finish signing in in your browser.').waitFor();
    await application.kill();
    await application.start();

    const { connections } = await application.ask('connections.list');
    const { id = '', revision: expectedRevision = 0 } = connections[0] ?? {};
    expect((await application.ask('connections.login.status', { id })).login).toMatchObject({ state: 'paused' });
    await application.ask('connections.login', { id, expectedRevision, capabilities: ['gmail.read'] });
    const pages = (await readFile(join(home, 'pages'), 'utf8')).trim().split('\n');
    expect(pages).toHaveLength(2);
    await google.consent(pages.at(-1) ?? '');
    await vi.waitFor(async () => {
      const { login } = await application.ask('connections.login.status', { id });
      expect(login).toMatchObject({ state: 'succeeded' });
    });
    const found = await application.ask('connections.read', { id, action: 'gmail.search', query: 'Offer', limit: 1 });
    expect(found).toMatchObject({ completeness: 'more-results', content: expect.stringContaining('harbour') });
  });

  async function startProgram(google: Awaited<ReturnType<typeof startGoogle>>) {
    const desktop = await startDesktop({
      ...{ DBUS_SESSION_BUS_ADDRESS: bus, BROWSER: join(home, 'browser') },
      ...{ RURAVO_GOOGLE_API_URL: google.origin, RURAVO_GOOGLE_CLIENT: await google.writeClient(join(home, 'client')) },
    });
    return { application: desktop.application, window: () => desktop.window('Ulmira') };
  }
});
