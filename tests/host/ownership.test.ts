import { execFile } from 'node:child_process';
import { stat, utimes } from 'node:fs/promises';
import { resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';
import { expect, it, onTestFinished } from 'vitest';
import { program, startApplication } from '../kit/application.js';

const launch = promisify(execFile);

it('lets two applications run side by side when each has its own data', async () => {
  const [one, other] = await Promise.all([startApplication(), startApplication()]);
  await one.ask('settings.update', { workspaceName: 'One' });
  expect(await other.ask('settings.get')).toMatchObject({ workspaceName: 'My workspace' });
});

it('ends a second start with a friendly line and leaves the first alone', async () => {
  const application = await startApplication();
  const second = await launch(program('ulmira'), { env: application.variables });
  expect(second).toEqual({
    stdout: `Ulmira is already running with the data in ${application.directory}.\n`,
    stderr: '',
  });
  await application.ask('app.status');
});

it('tells at a second start why no window opens', async () => {
  const application = await startApplication({ RURAVO_DESKTOP: 'headless', RURAVO_BROWSER: '/missing' });
  const { stdout } = await launch(program('ulmira'), { env: application.variables });
  expect(stdout).toContain('Its window does not open: RURAVO_BROWSER names /missing');
});

it('tells who has updated the application that the former one still runs', async () => {
  const application = await startApplication();
  const later = new Date(Date.now() + 60_000);
  const host = resolve(import.meta.dirname, '../../dist/programs/host.js');
  const { atime, mtime } = await stat(host);
  await utimes(host, later, later);
  onTestFinished(() => utimes(host, atime, mtime));
  const second = await launch(program('ulmira'), { env: application.variables });
  expect(second.stdout).toContain('before the last update');
});

it('starts anew while the former application is still ending', async () => {
  const application = await startApplication({ RURAVO_DESKTOP: 'headless' });
  const former = Number(application.pid);
  application.signal('SIGTERM');
  await wait(30); // its browser needs longer to end
  application.signal('SIGSTOP');
  setTimeout(() => {
    try {
      process.kill(former, 'SIGCONT');
    } catch {
      // It had ended before it was stopped.
    }
  }, 1_500);
  await application.start();
  await application.ask('app.status');
});

it('never takes the socket of an application that is merely slow', async () => {
  const application = await startApplication();
  application.signal('SIGSTOP');
  const second = launch(program('ulmira'), { env: application.variables });
  setTimeout(() => application.signal('SIGCONT'), 500);
  expect((await second).stdout).toContain('already running');
  await application.ask('app.status');
});
