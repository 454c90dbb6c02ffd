import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { defaultCacheSettings } from '../../contracts/models/cache.js';
import { codingSettings } from './coding-settings.js';

test('the settings of the agent can change for a session, those of the project only in its file', async () => {
  const project = await mkdtemp(join(tmpdir(), 'settings-'));
  onTestFinished(() => rm(project, { recursive: true }));
  const file = join(project, '.pi/settings.json');
  await mkdir(join(project, '.pi'));
  await writeFile(file, '{"skills":["tea"]}');

  const coding = {
    projectDirectory: project,
    packages: ['./pack', 'npm:tea'],
    skills: ['cake'],
    extensions: ['/x.js'],
  };
  const settings = await codingSettings(project, { coding, sharedPiPackages: ['/shared'] }, defaultCacheSettings);
  expect(settings.get()).toMatchObject({
    packages: ['/shared', join(project, 'pack'), 'npm:tea'],
    skills: [join(project, 'cake'), 'tea'],
    extensions: ['/x.js'],
    cacheWarming: 'streaming',
  });
  await settings.update('global', { cacheWarming: 'off' });
  expect(settings.get().cacheWarming).toBe('off');
  await expect(settings.update('project', { retries: 1 })).rejects.toThrow(
    'Change project Pi settings through the project file; change vuduzuzo sources in Agent settings.',
  );
  expect(await readFile(file, 'utf8')).toBe('{"skills":["tea"]}');
});
