import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { expect, it } from 'vitest';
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

it('never takes the socket of an application that is merely slow', async () => {
  const application = await startApplication();
  application.signal('SIGSTOP');
  const second = launch(program('ulmira'), { env: application.variables });
  setTimeout(() => application.signal('SIGCONT'), 500);
  expect((await second).stdout).toContain('already running');
  await application.ask('app.status');
});
