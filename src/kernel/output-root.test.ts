import { mkdir, mkdtemp, realpath, rm, stat, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { outputRoot } from './output-root.js';

let folder: string;
const at = (...segments: string[]) => join(folder, ...segments);
beforeEach(async () => {
  folder = await realpath(await mkdtemp(join(tmpdir(), 'output-root-')));
  await mkdir(at('data'));
  await mkdir(at('lab', 'inside'), { recursive: true });
  await writeFile(at('lab', 'file'), '');
  await symlink(at('lab', 'inside'), at('lab', 'link'));
  await symlink(folder, at('lab', 'way-out'));
});
afterEach(() => rm(folder, { recursive: true }));
const find = (workspace: string, configured?: string, create = false) =>
  outputRoot({ dataDirectory: at('data'), workspace, configured }, create);

test('is "output" in the workspace or the chosen folder, with links resolved, made only when asked and in a workspace', async () => {
  expect(await find(at('data'))).toBe(at('data', 'output'));
  expect(await find(at('lab'), at('lab', 'link', 'new'))).toBe(at('lab', 'inside', 'new'));
  await expect(stat(at('lab', 'inside', 'new'))).rejects.toThrow('ENOENT');
  await expect(find(at('lab'), undefined, true)).rejects.toThrow('is away');
  await expect(stat(at('lab', 'output'))).rejects.toThrow('ENOENT');
  await mkdir(at('lab', '.ruravo'));
  await find(at('lab'), at('lab', 'link', 'new'), true);
  expect((await stat(at('lab', 'inside', 'new'))).mode & 0o777).toBe(0o700);
});

const relative = 'Use absolute';
const outside = 'must be inside the workspace';
const reserved = 'reserved folders';
test.each([
  ['a relative workspace', relative, () => find('lab')],
  ['a relative folder', relative, () => find(at('lab'), 'output')],
  ['the workspace itself', outside, () => find(at('lab'), at('lab', 'inside', '..'))],
  ['a neighbour', outside, () => find(at('lab'), at('lab-2'))],
  ['a link that leads out', outside, () => find(at('lab'), at('lab', 'way-out', 'elsewhere'))],
  ['a folder around the data', reserved, () => find(folder, at('data'))],
  ['the agents of the data directory', reserved, () => find(folder, at('data', 'agents', 'x'))],
  ['the agents of the workspace', reserved, () => find(at('lab'), at('lab', 'agents'))],
  ['the browser of the application', reserved, () => find(at('data'), at('data', 'browser', 'x'))],
  ['the registry of the agents', reserved, () => find(at('lab'), at('lab', 'inside', '.Ruravo', 'x'))],
  ['a file', reserved, () => find(at('lab'), at('lab', 'file'))],
  ['a folder below a file', reserved, () => find(at('lab'), at('lab', 'file', 'below'))],
])('refuses %s', async (_, message, found) => {
  await expect(found()).rejects.toMatchObject({
    code: 'OUTPUT_PATH_INVALID',
    message: expect.stringContaining(message),
  });
});
