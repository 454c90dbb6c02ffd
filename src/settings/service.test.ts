import { fork } from 'node:child_process';
import { once } from 'node:events';
import { cp, mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { buildProgram } from '../../tests/kit/build-program.js';
import { defaultSettings, type SettingsPatchSchema } from '../contracts/settings/settings.js';
import { SettingsStore } from './service.js';

let folder: string;
let path: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'settings-'));
  path = join(folder, 'data', 'settings.json');
});
afterEach(() => rm(folder, { recursive: true }));

const reopened = async () => {
  const store = new SettingsStore(path);
  await store.load();
  return store;
};
const profile = { provider: 'openai', model: 'm-1', thinkingLevel: 'low' } as const;

test('starts with the defaults, writes nothing until the first change, then the whole record', async () => {
  const store = await reopened();
  expect(store.get()).toEqual(defaultSettings);
  expect(await readdir(folder)).toEqual([]);
  await store.update({ workspaceName: ' Lab ' });
  const saved = { ...defaultSettings, workspaceName: 'Lab' };
  expect(await readFile(path, 'utf8')).toBe(`${JSON.stringify(saved, null, 2)}\n`);
  expect([(await stat(path)).mode & 0o777, (await stat(join(folder, 'data'))).mode & 0o777]).toEqual([0o600, 0o700]);
});

test('twelve changes at once, each of another field, are all in the file and published in order', async () => {
  const published: unknown[] = [];
  const store = new SettingsStore(path, (settings) => published.push(settings));
  const patches: SettingsPatchSchema[] = [
    { uiLanguage: 'zh-TW' },
    { desktop: { autoHideMinutes: 5 } },
    { desktop: { lockOnHide: false } },
    { workspaceName: 'Lab' },
    { workspaceDirectory: join(folder, 'lab') },
    { outputDirectory: join(folder, 'lab', 'results') },
    { modelProfiles: { high: profile, medium: profile, low: profile } },
    { defaultTier: 'high' },
    { executionTimeoutSeconds: 60 },
    { outputDiagnostics: false },
    { cache: { retention: 'long', warming: 'off', showNotices: true } },
    { kivo: { avatars: false, routing: true } },
  ];
  const results = await Promise.all(patches.map((patch) => store.update(patch)));
  const { desktop, kivo } = defaultSettings;
  const expected = {
    ...Object.assign({}, defaultSettings, ...patches),
    desktop: { ...desktop, autoHideMinutes: 5, lockOnHide: false },
    kivo: { ...kivo, avatars: false },
  };
  expect(JSON.parse(await readFile(path, 'utf8'))).toEqual(expected);
  expect((await reopened()).get()).toEqual(expected);
  expect(published).toEqual(results);
});

test('a refused change changes nothing and lets the next one through', async () => {
  const store = await reopened();
  const before = await store.update({ workspaceName: 'Lab' });
  const refused: [Partial<SettingsPatchSchema>, object][] = [
    [{}, { name: 'ZodError' }],
    [{ brandName: 'Mine' } as SettingsPatchSchema, { name: 'ZodError' }],
    [{ workspaceDirectory: 'relative' }, { code: 'OUTPUT_PATH_INVALID', fields: ['workspaceDirectory'] }],
    [{ outputDirectory: join(folder, 'data') }, { code: 'OUTPUT_PATH_INVALID', fields: ['outputDirectory'] }],
  ];
  const results = refused.map(([patch, failure]) => expect(store.update(patch)).rejects.toMatchObject(failure));
  const vetoed = store.update({ defaultTier: 'low' }, async (next) => {
    throw new Error(`${next.defaultTier} while work runs`);
  });
  const accepted = store.update({ outputDiagnostics: false, workspaceName: undefined });
  await Promise.all([...results, expect(vetoed).rejects.toThrow('low while work runs')]);
  expect(await accepted).toEqual({ ...before, outputDiagnostics: false });
});

test('the workspace is the data directory until another folder is chosen', async () => {
  const store = await reopened();
  const chosen = join(folder, 'lab');
  for (const [workspaceDirectory, workspace] of [
    [chosen, chosen],
    ['', join(folder, 'data')],
    [null, join(folder, 'data')],
  ] as const) {
    await store.update({ workspaceDirectory });
    expect(store.workspace()).toBe(workspace);
  }
});

test('folders in a data folder that was copied are those of the copy', async () => {
  const [old, copy] = [join(folder, 'data'), join(folder, 'copy')];
  const store = await reopened();
  await store.update({ workspaceDirectory: join(old, 'lab'), outputDirectory: join(old, 'lab', 'results') });
  await mkdir(join(old, '.ruravo'));
  const agents = [{ directory: join(old, 'agents', 'ask') }];
  await writeFile(join(old, '.ruravo', 'agents.json'), JSON.stringify({ agents }));
  await cp(old, copy, { recursive: true });
  for (const name of ['first start', 'next one']) {
    const copied = new SettingsStore(join(copy, 'settings.json'));
    await copied.load();
    const { workspaceDirectory, outputDirectory } = copied.get();
    expect([name, workspaceDirectory, outputDirectory]).toEqual([name, join(copy, 'lab'), join(copy, 'lab/results')]);
    await rm(join(copy, '.ruravo'), { recursive: true, force: true });
  }
  expect((await reopened()).get().workspaceDirectory).toBe(join(old, 'lab'));
});

test('a workspace that was moved keeps its output folder when it is chosen again', async () => {
  const store = await reopened();
  const [old, moved] = [join(folder, 'old'), join(folder, 'moved')];
  await store.update({ workspaceDirectory: old, outputDirectory: join(old, 'results') });
  await mkdir(join(moved, 'results'), { recursive: true });
  expect(await store.update({ workspaceDirectory: moved })).toMatchObject({ outputDirectory: join(moved, 'results') });
});

test('an output folder keeps the user in its workspace only as long as it is there', async () => {
  const store = await reopened();
  const results = join(folder, 'lab', 'results');
  await mkdir(results, { recursive: true });
  await store.update({ workspaceDirectory: join(folder, 'lab'), outputDirectory: results });
  await expect(store.update({ workspaceDirectory: null })).rejects.toMatchObject({
    ...{ code: 'OUTPUT_PATH_INVALID', fields: ['workspaceDirectory', 'outputDirectory'] },
  });
  await rm(join(folder, 'lab'), { recursive: true });
  expect(await store.update({ workspaceDirectory: null })).toMatchObject({ outputDirectory: null });
});

test('a listener that fails does not undo a change', async () => {
  const store = new SettingsStore(path, () => {
    throw new Error('window is gone');
  });
  expect(await store.update({ defaultTier: 'low' })).toMatchObject({ defaultTier: 'low' });
  expect(store.get().defaultTier).toBe('low');
});

test('a damaged file is refused and keeps its bytes; a deleted one is written anew from memory', async () => {
  const store = await reopened();
  await store.update({ workspaceName: 'Lab' });
  for (const damaged of [
    '{"workspaceName": "Lab"',
    '{"defaultTier": "lowest"}',
    '{"workspaceName": "Lab", "more": 1}',
  ]) {
    await writeFile(path, damaged);
    await expect(reopened()).rejects.toThrow('settings.json');
    await expect(store.update({ defaultTier: 'low' })).rejects.toThrow('settings.json');
    expect(await readFile(path, 'utf8')).toBe(damaged);
  }
  await rm(path);
  expect(await store.update({ defaultTier: 'low' })).toMatchObject({ workspaceName: 'Lab', defaultTier: 'low' });
});

test('a process killed in the middle of updates leaves a sound file, and the next one tidies up', async () => {
  const updates = `
    import { SettingsStore } from './service.js';
    const store = new SettingsStore(process.argv[2]);
    await store.load();
    process.send('ready');
    for (let i = 0; ; i++) await store.update({ workspaceName: String(i).repeat(10) });`;
  const program = await buildProgram(join(folder, 'updates.mjs'), updates, import.meta.dirname);
  const lifeIn = async (directory: string) => {
    const file = join(directory, 'settings.json');
    await mkdir(directory);
    const child = fork(program, [file]);
    await once(child, 'message');
    await wait(Math.random() * 20);
    child.kill('SIGKILL');
    await once(child, 'exit');
    await new SettingsStore(file).load();
    expect((await readdir(directory)).filter((name) => name !== 'settings.json')).toEqual([]);
  };
  await Promise.all(['a', 'b', 'c', 'd'].map((name) => lifeIn(join(folder, name))));
});
