import { execFile } from 'node:child_process';
import { access } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import { testFolder } from '../skills/folder.fixture.js';
import { folderOf } from '../skills/skills.fixture.js';
import { installPackage } from './install-package.js';

const run = promisify(execFile);

const sourceFolder = () =>
  folderOf({
    'package.json': JSON.stringify({
      name: 'weather',
      version: '1.0.0',
      scripts: { install: 'touch ran', postinstall: 'touch ran' },
    }),
    'extensions/weather.js': 'export default () => {};',
  });

test('installs from a registry, a repository or a folder, and runs nothing of the package', {
  timeout: 60_000,
}, async () => {
  const folder = await sourceFolder();
  await run('npm', ['pack', '--ignore-scripts'], { cwd: folder });
  await run('git', ['init', '-q'], { cwd: folder });
  await run('git', ['add', 'extensions', 'package.json'], { cwd: folder });
  await run('git', ['-c', 'user.name=a', '-c', 'user.email=a@b', 'commit', '-q', '-m', 'x'], { cwd: folder });
  for (const [source, place] of [
    [`npm:${folder}/weather-1.0.0.tgz`, 'node_modules/weather'],
    [`git:${folder}`, 'repository'],
    [folder, undefined],
  ] as const) {
    const target = join(await testFolder(), 'new');
    const steps: string[] = [];
    const path = await installPackage(source, target, (action, type) => steps.push(`${action}: ${type}`));
    expect(path).toBe(place === undefined ? folder : join(target, place));
    await access(join(path, 'extensions/weather.js'));
    await expect(access(join(path, 'ran'))).rejects.toThrow('ENOENT');
    expect(steps).toEqual(['install: start', 'install: complete']);
  }
});

test.each([
  ['git:--upload-pack=touch ran', /git: exit code 128/],
  ['/nothing/here', /ENOENT/],
])('refuses %s', async (source, reason) => {
  await expect(installPackage(source, await testFolder(), () => {})).rejects.toThrow(reason);
});

test('refuses a folder without anything for agents', async () => {
  const folder = await folderOf({ 'index.js': '', 'extensions/readme.md': '' });
  await expect(installPackage(folder, await testFolder(), () => {})).rejects.toThrow('Package has no Pi resources');
});
