import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, expect, it, vi } from 'vitest';
import { operationIds } from '../contracts/catalogue.js';
import { registry } from '../contracts/families.js';
import { openTestHost } from './host.fixture.js';

let folder: string;
let ask: Awaited<ReturnType<typeof openTestHost>>['ask'];
beforeEach(async () => {
  ({ directory: folder, ask } = await openTestHost());
});

it.each([
  ['settings.get', { x: 1 }, ['input']],
  ['settings.get', null, ['input']],
  ['settings.update', {}, ['input']],
  [
    'settings.update',
    { desktop: { autoHideMinutes: -1 }, defaultTier: 'top' },
    ['desktop.autoHideMinutes', 'defaultTier'],
  ],
] as const)('names what is wrong in the input of %s: %j', async (operation, input, invalidParameters) => {
  expect(await ask(operation, input)).toMatchObject({
    error: { code: 'INVALID_REQUEST', operation, invalidParameters },
  });
});

it('offers every operation that requests can name, and describes it', async () => {
  expect([...registry.operations.keys()].sort()).toEqual([...operationIds].sort());
  expect(await ask('vopra.auth.status')).toMatchObject({ error: { code: 'VOPRA_CLI_UNAVAILABLE' } });
  const { data } = (await ask('capabilities.list')) as { data: { groups: string[] } };
  for (const group of data.groups) {
    const listed = (await ask('capabilities.list', { group })) as { data: { operations: object } };
    for (const operation of Object.keys(listed.data.operations)) {
      expect(await ask('operations.describe', { operation })).toMatchObject({ ok: true });
    }
  }
});

it('lets nothing work in the workspace while it changes', async () => {
  const workspaceDirectory = join(folder, 'lab');
  const [switched, refused] = await Promise.all([
    ask('settings.update', { workspaceDirectory }),
    ask('settings.update', { workspaceName: 'Lab' }),
  ]);
  expect(switched).toMatchObject({ ok: true, data: { workspaceDirectory } });
  expect(refused).toMatchObject({
    error: {
      code: 'EXECUTION_BUSY',
      message: expect.stringContaining('Workspace is changing. Retry after it is ready.'),
    },
  });
  expect(await ask('settings.update', { workspaceName: 'Lab' })).toMatchObject({ ok: true });
});

it('tells a refused folder from a failed save', async () => {
  expect(await ask('settings.update', { outputDirectory: 'relative' })).toMatchObject({
    error: { code: 'OUTPUT_PATH_INVALID' },
  });
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  await rm(join(folder, 'settings.json'));
  await mkdir(join(folder, 'settings.json'));
  expect(await ask('settings.update', { workspaceName: 'Lab' })).toMatchObject({ error: { code: 'SAVE_FAILED' } });
  expect(errors).toHaveBeenCalledOnce();
  errors.mockRestore();
});
