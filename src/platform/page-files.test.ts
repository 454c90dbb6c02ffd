import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { PageFiles } from './page-files.js';

test('what was read before a window asked is given once, then what a new version has written', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'ulmira-page-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const write = async (version: string) => {
    await writeFile(join(folder, 'index.html'), `<script src="/assets/start.js"></script>${version}`);
    await writeFile(join(folder, 'assets/start.js'), version);
  };
  await mkdir(join(folder, 'assets'));
  await write('old');
  const files = new PageFiles(folder);
  const load = async () => {
    const answers = await Promise.all(['/', '/assets/start.js', '/assets/none.js'].map((path) => files.answer(path)));
    return answers.map(({ status, body }) => `${status} ${body.toString().slice(-3)}`);
  };

  await files.readAhead();
  await write('new');
  expect(await load()).toEqual(['200 old', '200 old', '404 ']);
  expect(await load()).toEqual(['200 new', '200 new', '404 ']);
});
