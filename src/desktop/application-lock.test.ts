import { scryptSync } from 'node:crypto';
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { DesktopLock } from './application-lock.js';

let folder: string;
let path: string;
let now: number;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'lock-'));
  path = join(folder, 'desktop-lock.json');
  now = 1_000_000;
});
afterEach(() => rm(folder, { recursive: true }));

const reopened = async () => {
  const lock = new DesktopLock(path, () => now);
  await lock.load();
  return lock;
};
const state = ({ locked, passwordSet, retryAfterSeconds }: DesktopLock) => ({ locked, passwordSet, retryAfterSeconds });
const wrong = 'Incorrect application password.';
const wait = 'Too many attempts. Wait before trying again.';

test('without a password there is nothing to lock', async () => {
  await writeFile(path, 'null');
  const lock = await reopened();
  expect(() => lock.lock()).toThrow('Set an application password first.');
  await lock.unlock('anything');
  expect(state(lock)).toEqual({ locked: false, passwordSet: false, retryAfterSeconds: 0 });
});

test('the wait after a wrong password does not grow when somebody puts the clock back', async () => {
  await (await reopened()).change('', 'password');
  const lock = new DesktopLock(path);
  await lock.load();
  await expect(lock.unlock('wrong')).rejects.toThrow(wrong);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 24 * 60 * 60 * 1_000 });
  onTestFinished(() => void vi.useRealTimers());
  expect(lock.retryAfterSeconds).toBeLessThanOrEqual(1);
});

test('a saved password locks the next start, and its file can be checked by others', async () => {
  await (await reopened()).change('', 'pässword');
  const { salt, hash } = JSON.parse(await readFile(path, 'utf8'));
  expect(salt).toMatch(/^[0-9a-f]{32}$/);
  expect(hash).toBe(scryptSync('pässword', salt, 64).toString('hex'));

  const lock = await reopened();
  expect(lock.locked).toBe(true);
  await expect(lock.change('pässword', null)).rejects.toThrow('Unlock the application first.');
  await lock.unlock('pässword');
  await expect(lock.change('', null)).rejects.toThrow(wrong);
  now += 1_000;
  await lock.change('pässword', null);
  expect([await readFile(path, 'utf8'), lock.passwordSet]).toEqual(['null', false]);
  expect(await readdir(folder)).toEqual(['desktop-lock.json']);
});

test('wrong passwords are slowed down until a right one, which counts only after the wait', async () => {
  await (await reopened()).change('', 'right');
  const lock = await reopened();
  const waits: number[] = [];
  for (let attempt = 0; attempt < 8; attempt++) {
    await expect(lock.unlock('wrong')).rejects.toThrow(wrong);
    waits.push(lock.retryAfterSeconds);
    await expect(lock.unlock('right')).rejects.toThrow(wait);
    expect(lock.retryAfterSeconds).toBe(waits.at(-1));
    now += lock.retryAfterSeconds * 1_000;
  }
  expect(waits).toEqual([1, 2, 4, 8, 16, 32, 60, 60]);
  await lock.unlock('right');
  const together = [lock.change('wrong', null), lock.unlock('right')];
  expect(await Promise.allSettled(together)).toMatchObject([
    { reason: { detail: wrong } },
    { reason: { detail: wait } },
  ]);
  expect(lock.retryAfterSeconds).toBe(1);
});

test('locking while the password is being removed does not lock for ever', async () => {
  const lock = await reopened();
  await lock.change('', 'right');
  const removed = lock.change('right', null);
  await setImmediate(); // the password is being checked by now
  lock.lock();
  await removed;
  expect(state(lock)).toMatchObject({ locked: false, passwordSet: false });
});

test.each([
  ['upper-case digits', { salt: 'A'.repeat(32), hash: 'a'.repeat(128) }],
  ['a third field', { salt: 'a'.repeat(32), hash: 'a'.repeat(128), hint: 'cat' }],
])('a file with %s is refused and stays', async (_, stored) => {
  await writeFile(path, JSON.stringify(stored));
  await expect(reopened()).rejects.toThrow('desktop-lock.json');
  expect(JSON.parse(await readFile(path, 'utf8'))).toEqual(stored);
});
