import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { PiRuntimeUpdates } from './pi-runtime-updates.js';

let root: string;
/** The folders that hold a working runtime, by what their file says. */
const probe = vi.fn(async (folder: string, version: string) => {
  if ((await readFile(join(folder, 'runtime'), 'utf8')) !== version) throw new Error('Not this version.');
});
const latest = vi.fn(async () => '1.5.0');
const install = vi.fn(async (folder: string) => writeFile(join(folder, 'runtime'), await latest()));

beforeEach(async () => {
  vi.clearAllMocks();
  latest.mockImplementation(async () => '1.5.0');
  const folder = await mkdtemp(join(tmpdir(), 'runtimes-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  root = join(folder, 'pi-runtimes');
});

async function open(): Promise<PiRuntimeUpdates> {
  const updates = new PiRuntimeUpdates(root, { latest, install, probe });
  await updates.load();
  return updates;
}

async function installed(updates: PiRuntimeUpdates, version = '1.5.0') {
  await updates.check();
  await updates.install(version);
  await expect.poll(() => updates.status().phase).toMatch(/ready|failed/);
  return updates.status();
}

const untouched = {
  bundled: '1.4.0',
  current: '1.4.0',
  next: '1.4.0',
  previous: null,
  latest: null,
  updateAvailable: false,
  restartRequired: false,
  phase: 'idle',
  message: '',
};

test('a release that was found and works is what the next start runs with, and the way back stays open', async () => {
  const updates = await open();
  expect(updates.status()).toEqual(untouched);
  expect(await updates.check()).toEqual({ ...untouched, latest: '1.5.0', updateAvailable: true });
  expect(await installed(updates)).toMatchObject({
    current: '1.4.0',
    next: '1.5.0',
    previous: '1.4.0',
    updateAvailable: false,
    restartRequired: true,
    phase: 'ready',
  });
  expect(updates.executionRoot()).toBeUndefined();
  expect((await readdir(root)).sort()).toEqual(['selection.json', 'versions']);

  const next = await open();
  expect(next.status()).toMatchObject({ current: '1.5.0', restartRequired: false });
  expect([next.executionRoot(), next.executionVersion()]).toEqual([join(root, 'versions', '1.5.0'), '1.5.0']);
  expect(await next.restore('bundled')).toMatchObject({ current: '1.5.0', next: '1.4.0', previous: '1.5.0' });
  expect(await next.restore('previous')).toMatchObject({ next: '1.5.0', previous: '1.4.0', restartRequired: false });
  expect(await next.restore('previous')).toMatchObject({ next: '1.4.0', previous: '1.5.0', restartRequired: true });
  install.mockClear();
  expect(await installed(next)).toMatchObject({ next: '1.5.0' });
  expect(install).not.toHaveBeenCalled();
});

test.each([
  ['2.0.0', "The latest Pi release is outside this app's supported range (1.x, at least 1.4.0). Update the app first."],
  [
    '1.5.0-beta',
    "The latest Pi release is outside this app's supported range (1.x, at least 1.4.0). Update the app first.",
  ],
  [new Error('Nobody answers.'), 'Nobody answers.'],
  [new Error(), 'Could not check Pi updates.'],
])('a check that finds %s ends with a reason', async (found, message) => {
  latest.mockImplementation(async () => {
    if (found instanceof Error) throw found;
    return found;
  });
  expect(await (await open()).check()).toEqual({ ...untouched, phase: 'failed', message });
});

test('an installation that fails changes nothing, and may be tried again', async () => {
  const updates = await open();
  install.mockRejectedValueOnce(new Error('The network is down.'));
  const failed = { next: '1.4.0', previous: null, phase: 'failed', message: expect.stringContaining('Check network') };
  expect(await installed(updates)).toMatchObject(failed);
  install.mockImplementationOnce(async (folder) => writeFile(join(folder, 'runtime'), 'something else'));
  expect(await installed(updates)).toMatchObject(failed);
  expect(await readdir(root)).toEqual([]);
  expect(await installed(updates)).toMatchObject({ next: '1.5.0', phase: 'ready' });
});

test('does one thing at a time, and only what was found out before', async () => {
  const updates = await open();
  await expect(updates.install('1.5.0')).rejects.toThrow('Check for updates first');
  await expect(updates.restore('previous')).rejects.toThrow('No previous runtime is available.');
  const checking = updates.check();
  const busy = 'A runtime operation is already in progress.';
  await expect(updates.check()).rejects.toThrow(busy);
  await checking;
  await updates.install('1.5.0');
  expect(updates.status().phase).toBe('installing');
  for (const asked of [updates.check(), updates.install('1.5.0'), updates.restore('bundled')]) {
    await expect(asked).rejects.toThrow(busy);
  }
  await updates.close();
});

test.each([
  ['damaged', async () => writeFile(join(root, 'selection.json'), '{'), { next: '1.4.0', restartRequired: false }],
  [
    'gone with its folder',
    async () => rm(join(root, 'versions'), { recursive: true }),
    { next: '1.5.0', restartRequired: true },
  ],
])('a choice that is %s does not stop the application', async (_, damage, expected) => {
  await installed(await open());
  await mkdir(join(root, 'staging-of-a-killed-installation'));
  await damage();
  const updates = await open();
  expect(updates.status()).toMatchObject({
    ...expected,
    current: '1.4.0',
    phase: 'failed',
    message: expect.stringContaining('Using the bundled runtime'),
  });
  expect(updates.executionRoot()).toBeUndefined();
  expect(await readdir(root)).not.toContain('staging-of-a-killed-installation');
  if (expected.restartRequired) await expect(updates.restore('previous')).resolves.toMatchObject({ next: '1.4.0' });
});

test('a version that is in use is never replaced', async () => {
  await installed(await open());
  const updates = await open();
  const file = join(root, 'versions', '1.5.0', 'runtime');
  await writeFile(file, 'damaged while it runs');
  expect(await installed(updates)).toMatchObject({ phase: 'failed' });
  expect(await readFile(file, 'utf8')).toBe('damaged while it runs');
});
