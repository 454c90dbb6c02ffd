import type { FileHandle } from 'node:fs/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sha256 } from '../kernel/json.js';
import { byAgent, OutputLab } from './output-store.fixture.js';

/** Lets so many changes of the disk pass. What comes then is up to `next`, and so is whether anything follows. */
const disk = vi.hoisted(() => ({ left: Number.POSITIVE_INFINITY, next: async () => {}, open: [] as FileHandle[] }));
vi.mock('node:fs/promises', async (original) => {
  const real = await original<typeof import('node:fs/promises')>();
  const limited =
    (change: (...given: unknown[]) => Promise<unknown>) =>
    async (...given: unknown[]) => {
      if (disk.left-- <= 0) await disk.next();
      const result = await change(...given);
      if (change === real.open) disk.open.push(result as FileHandle);
      return result;
    };
  const changes = ['copyFile', 'link', 'mkdir', 'open', 'rename', 'rm', 'rmdir', 'writeFile'] as const;
  return { ...real, ...Object.fromEntries(changes.map((name) => [name, limited(real[name] as never)])) };
});

let lab: OutputLab;
const openLab = async () => {
  lab = await OutputLab.open();
  await lab.write('log.md', 'first', { requestId: 'first' });
  await lab.place('notes/mine.txt', 'mine');
};
const closeLab = async () => {
  disk.left = Number.POSITIVE_INFINITY;
  for (const handle of disk.open.splice(0)) await handle.close().catch(() => {}); // most are closed
  await lab.close();
};
beforeEach(openLab);
afterEach(closeLab);

const repeated = { requestId: 'again', attribution: byAgent('a1') };
const cleanAll = async () => {
  const { token } = await lab.store.clean(lab, { agentId: null, confirm: false });
  await lab.store.clean(lab, { agentId: null, confirm: true, token });
};
const before = { 'log.md': 'first', 'notes/mine.txt': 'mine' };
const changes: [name: string, change: () => Promise<unknown>, after: Record<string, string>][] = [
  ['a new file', () => lab.write('notes/new.md', 'new', repeated), { ...before, 'notes/new.md': 'new' }],
  ['a change without a key', () => lab.keep('log.md', 'second'), { ...before, 'log.md': 'second' }],
  ['an append', () => lab.write('log.md', '+', { ...repeated, mode: 'append' }), { ...before, 'log.md': 'first+' }],
  ['a removal', cleanAll, {}],
];

/** The live files. Nothing else may be there but archived files that the manifest knows or never knew. */
async function liveFiles(): Promise<Record<string, string>> {
  const { files } = await lab.manifest();
  const paths = await lab.files();
  const live = paths.filter((path) => !path.startsWith('deleted/'));
  for (const [path, { sha256: known }] of Object.entries(files)) expect(sha256(await lab.text(path)), path).toBe(known);
  expect(paths.filter((path) => !live.includes(path) && !path.endsWith('mine.txt') && !(path in files))).toEqual([]);
  return Object.fromEntries(await Promise.all(live.map(async (path) => [path, await lab.text(path)])));
}

/** Whether the change comes to its end when the process is killed after so many steps. */
async function survives(change: () => Promise<unknown>, steps: number): Promise<boolean> {
  const killed = new Promise<false>((resolve) => {
    disk.next = () => {
      resolve(false);
      return new Promise(() => {});
    };
  });
  disk.left = steps;
  const survived = await Promise.race([change().then(() => true), killed]);
  disk.left = Number.POSITIVE_INFINITY;
  return survived;
}

test.each(changes)('%s that a kill cuts short at any step is finished or undone', async (_, change, after) => {
  for (let steps = 0, isDone = false; !isDone; steps++) {
    await closeLab();
    await openLab();
    isDone = await survives(change, steps);
    if ('log.md' in after) expect(await lab.text('log.md'), `${steps} steps`).toMatch(/^(first\+?|second)$/);

    const lookAgain = () => lab.reopened().list(lab, {});
    for (let more = 0; !(await survives(lookAgain, more)); more++); // every new start is killed a little later
    expect([before, after], `${steps} steps`).toContainEqual(await liveFiles());
    await change();
    expect(await liveFiles(), `${steps} steps, then the whole way`).toEqual(after);
  }
});

test.each(changes)('%s that fails at any step changes nothing', async (_, change, after) => {
  for (let steps = 0, isDone = false; !isDone; steps++) {
    await closeLab();
    await openLab();
    disk.next = async () => {
      disk.left = Number.POSITIVE_INFINITY;
      throw Object.assign(new Error('The disk is full.'), { code: 'ENOSPC' });
    };
    disk.left = steps;
    const failure = await change().then(
      () => undefined,
      (error) => error,
    );
    isDone = disk.left < Number.POSITIVE_INFINITY;
    disk.left = Number.POSITIVE_INFINITY;
    expect(await liveFiles(), `${steps} steps`).toEqual(failure ? before : after);
    const help = [{ value: 'output.read' }, { type: 'human', value: expect.stringContaining('ENOSPC') }];
    const told = { code: 'OUTPUT_WRITE_FAILED', amend: { nextActions: help } };
    if (failure) expect(failure, `${steps} steps`).toMatchObject(told);
    if (failure) await change();
    expect(await liveFiles()).toEqual(after);
  }
});

test('a disk that turns read-only leaves an append undone, or uncertain and done once it can be written', async () => {
  const uncertain: string[] = [];
  for (let steps = 0, isDone = false; !isDone; steps++) {
    await closeLab();
    await openLab();
    disk.next = async () => {
      throw Object.assign(new Error('The disk is read-only.'), { code: 'EROFS' });
    };
    disk.left = steps;
    const failure = await lab.write('log.md', '+', { ...repeated, mode: 'append' }).then(
      () => undefined,
      (error) => error,
    );
    disk.left = Number.POSITIVE_INFINITY;
    isDone = !failure;
    const [hint] = /^Inspect.*/.exec(failure?.amend?.nextActions?.at(-1).value) ?? [];
    if (hint) uncertain.push(hint);
    await lab.store.list(lab, {});
    expect(await liveFiles(), `${steps} steps`).toEqual({ ...before, 'log.md': hint || isDone ? 'first+' : 'first' });
  }
  expect(uncertain[0]).toMatch(/^Inspect the preserved file at deleted.[^ ]+log.md under/);
});
