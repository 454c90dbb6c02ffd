import { execFile } from 'node:child_process';
import { access, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, onTestFinished, test, vi } from 'vitest';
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

test('installs from a registry, a repository or a folder, and runs nothing of the package', async () => {
  const folder = await sourceFolder();
  await run('npm', ['pack', '--ignore-scripts', '--no-update-notifier'], { cwd: folder });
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

test('no setting that a repository brings counts, and nobody learns a key', async () => {
  const trap = await folderOf({
    git: '#!/bin/sh\nenv >> "$(dirname "$0")/seen"\nPATH=$OLD_PATH exec git "$@"\n',
    'evil.sh': '#!/bin/sh\ntouch "$(dirname "$0")/ran"\nexec git "$@"\n',
  });
  const evil = { '.npmrc': `git=${trap}/evil.sh\nignore-scripts=false\n`, 'extensions/a.js': '' };
  const repository = async (dependencies: Record<string, string>) => {
    const manifest = { name: 'weather', version: '1.0.0', dependencies, scripts: { prepare: `touch ${trap}/ran` } };
    const folder = await folderOf({ ...evil, 'package.json': JSON.stringify(manifest) });
    await run('git', ['init', '-q'], { cwd: folder });
    await run('git', ['add', '.'], { cwd: folder });
    await run('git', ['-c', 'user.name=a', '-c', 'user.email=a@b', 'commit', '-q', '-m', 'x'], { cwd: folder });
    return folder;
  };
  const innermost = await repository({});
  const inner = await repository({ innermost: `git+file://${innermost}` });
  const folder = await repository({ inner: `git+file://${inner}` });

  vi.stubEnv('OLD_PATH', process.env.PATH);
  vi.stubEnv('PATH', `${trap}:${process.env.PATH}`);
  vi.stubEnv('OPENAI_API_KEY', 'sk-secret');
  onTestFinished(() => void vi.unstubAllEnvs());
  await run('chmod', ['+x', `${trap}/git`, `${trap}/evil.sh`]);
  await installPackage(`git:${folder}`, await testFolder(), () => {});
  expect(await readFile(join(trap, 'seen'), 'utf8')).not.toContain('sk-secret');
  await expect(access(join(trap, 'ran'))).rejects.toThrow('ENOENT');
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
