import { readFile, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { InstallPackage } from '../../formats/install-package.js';
import { testFolder } from '../folder.fixture.js';
import { PiPlugins } from './pi-plugins.js';

const shipped = { id: '58eb187a-bde7-48aa-946a-d4094fc15b37', source: 'npm:@x/web@1.0.0', path: '/shipped' };

/** Installations that go on until the test ends them. */
async function open({ folder = '', ships = false } = {}) {
  const place = folder || (await testFolder());
  const running: { resolve: (path: string) => void; reject: (error: Error) => void }[] = [];
  const install = vi.fn<InstallPackage>((_source, _folder, progress) => {
    progress('install', 'start');
    return new Promise((resolve, reject) => running.push({ resolve, reject }));
  });
  const plugins = new PiPlugins(place, ships ? [shipped] : [], install);
  const finish = async (path = '/package') => running.shift()?.resolve(path);
  const state = async (id: string) => {
    await plugins.settled();
    const { status, enabled, message } = await plugins.inspect(id);
    return [status, enabled, message];
  };
  return { folder: place, plugins, install, running, finish, state };
}

const source = '/my/package';

test('an installation goes on in the background, one at a time, and a repeated request finds it', async () => {
  const { folder, plugins, install, finish, state } = await open();
  const receipt = await plugins.install({ source, key: 'a' });
  expect(receipt).toMatchObject({ source, status: 'installing', enabled: false, message: 'Installing Pi package…' });
  expect(await state(receipt.id)).toEqual(['installing', false, 'install: start']);
  expect(install).toHaveBeenCalledWith(source, join(folder, 'packages', receipt.id), expect.any(Function));
  expect((await plugins.install({ source, key: 'a' })).id).toBe(receipt.id);
  expect((await plugins.install({ source, key: 'b' })).id).toBe(receipt.id);
  await expect(plugins.install({ source: '/other', key: 'a' })).rejects.toThrow(
    'This retry key belongs to another source.',
  );
  await expect(plugins.install({ source: '/other', key: 'c' })).rejects.toThrow('Another installation is running.');
  await expect(plugins.change(receipt.id, 'remove')).rejects.toThrow('Wait for installation to finish');

  await finish();
  await vi.waitFor(async () => expect((await state(receipt.id))[0]).toBe('installed'));
  expect(await plugins.inventory()).toEqual([
    { id: receipt.id, path: '/package', enabled: true, source, isShipped: false },
  ]);
  expect(await plugins.change(receipt.id, 'configure', false)).toMatchObject({ enabled: false });
  expect(await plugins.change(receipt.id, 'remove')).toMatchObject({
    status: 'removed',
    message: expect.stringMatching(/^Removed/),
  });
  expect(await plugins.inventory()).toEqual([]);
  await expect(plugins.change(receipt.id, 'configure', true)).rejects.toThrow('Only an installed plugin');
  expect(install).toHaveBeenCalledTimes(1);
});

test('a cancelled or failed installation leaves nothing that is used', async () => {
  const { plugins, running, finish, state } = await open();
  const first = await plugins.install({ source, key: 'a' });
  expect(await plugins.change(first.id, 'cancel')).toMatchObject({ status: 'cancelling' });
  await finish();
  await vi.waitFor(async () => expect((await state(first.id)).slice(0, 2)).toEqual(['cancelled', false]));
  const second = await plugins.install({ source, key: 'b' });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  running.shift()?.reject(new Error('no network'));
  await vi.waitFor(async () => expect((await state(second.id)).slice(0, 2)).toEqual(['failed', false]));
  expect(await plugins.inventory()).toEqual([]);
});

test('a restart ends what was under way', async () => {
  const { folder, plugins } = await open();
  const { id } = await plugins.install({ source, key: 'a' });
  const again = await open({ folder });
  expect((await again.state(id)).slice(0, 2)).toEqual(['interrupted', false]);
  expect((await again.plugins.install({ source, key: 'b' })).status).toBe('installing');
});

test('the package that comes with the application is there, and comes back when it is installed again', async () => {
  const { folder, plugins, install } = await open({ ships: true });
  expect(await plugins.inventory()).toEqual([{ ...shipped, enabled: true, isShipped: true }]);
  await plugins.change(shipped.id, 'remove');
  const back = await plugins.install({ source: 'npm:@x/web', key: 'a' });
  expect(back).toMatchObject({ id: shipped.id, status: 'installed', enabled: true });
  expect(install).not.toHaveBeenCalled();
  const moved = new PiPlugins(folder, [{ ...shipped, source: 'npm:@x/web@2.0.0', path: '/new' }]);
  expect(await moved.inventory()).toMatchObject([{ path: '/new', source: 'npm:@x/web@2.0.0' }]);
});

test('pages, newest first, and at most a hundred of the user', async () => {
  const { plugins, finish, state } = await open({ ships: true });
  const ids = Array.from({ length: 99 }, (_, index) => `1b4e28ba-2fa1-41d2-883f-${`${index}`.padStart(12, '0')}`);
  const copyOf = (id: string) => ({ id, folder: '/copy', enabled: true });
  await plugins.adoptCopy(...ids.map(copyOf));
  const page = await plugins.list();
  expect([page.items.map(({ id }) => id), page.nextOffset]).toEqual([ids.slice(-5).toReversed(), 5]);
  expect(await plugins.list(95)).toMatchObject({ items: { length: 5 }, nextOffset: null });
  const tooMany = ['6', '7'].map((digit) => copyOf(shipped.id.replace('5', digit)));
  await expect(plugins.adoptCopy(...tooMany)).rejects.toThrow('Plugin receipt limit reached');
  const { id } = await plugins.install({ source, key: 'a' }); // there is still room for one
  await finish();
  await vi.waitFor(async () => expect((await state(id))[0]).toBe('installed'));
  await expect(plugins.install({ source: 'npm:more', key: 'b' })).rejects.toThrow('receipt limit');
  await plugins.change(ids[7] ?? '', 'remove'); // makes room
  await plugins.install({ source: 'npm:more', key: 'b' });
  await expect(state(ids[7] ?? '')).rejects.toThrow();
  expect((await state(ids[6] ?? ''))[0]).toBe('installed');
});

test('packages are found where the data folder is now', async () => {
  const { folder, plugins } = await open();
  const id = '70000000-0000-4000-8000-000000000007';
  await plugins.adoptCopy({ id, folder: '/old/agent-transfers/abc/tools', enabled: true });
  const path = join(folder, 'plugins.json');
  const [receipt] = JSON.parse(await readFile(path, 'utf8'));
  const own = { ...receipt, id: id.replace('7', '8'), key: 'a' };
  const installed = { ...own, path: `/old/${basename(folder)}/packages/${own.id}/node_modules/tools` };
  const users = { ...own, id: id.replace('7', '9'), path: '/home/me/agent-transfers/tools' };
  await writeFile(path, JSON.stringify([receipt, installed, users]));
  expect((await plugins.inventory()).map((plugin) => plugin.path)).toEqual([
    join(dirname(folder), 'agent-transfers/abc/tools'),
    join(folder, 'packages', own.id, 'node_modules/tools'),
    users.path,
  ]);
});

test('a damaged file stops every answer until it is mended', async () => {
  const { folder, plugins } = await open({ ships: true });
  const path = join(folder, 'plugins.json');
  await writeFile(path, '[{}]');
  await expect(plugins.list()).rejects.toThrow();
  await expect(plugins.install({ source, key: 'a' })).rejects.toThrow();
  expect(await readFile(path, 'utf8')).toBe('[{}]');
  await writeFile(path, '[]');
  expect(await plugins.list()).toMatchObject({ items: [{ id: shipped.id }] });
});
