import { execFile } from 'node:child_process';
import { readdir, readFile, stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import { Workbench } from '../execution/workbench.js';
import { note } from './compare.js';
import { assistantFolder, lengthen } from './long-conversation.js';

const STEPS = 100;
/** How long a step of a quick model takes. Slower ones leave more time in which the application can write. */
const STEP_MS = 150;

test('the disk', async () => {
  const bench = await Workbench.open();
  const { application, provider } = bench;
  provider.say('Yes.');
  await bench.say('Ready?');
  const folder = await assistantFolder(application);
  await lengthen(folder, 500);
  const question = async () => {
    const before = await sizeOf(folder);
    provider.say('Yes.');
    await bench.say('Ready?');
    return (await sizeOf(folder)) - before;
  };
  await question(); // what many have in common is there now
  const left = await question();
  note('what a question leaves', { measured: kilobytes(left), baseline: '', budget: '20 kB' });

  provider.otherwise(({ messages }) => {
    const steps = messages.slice(messages.findLastIndex(({ role }) => role === 'user')).length - 1;
    return [{ wait: STEP_MS }, steps < 2 * STEPS ? { call: 'ls', arguments: { path: '.' } } : { text: 'Done.' }];
  });
  const before = await writtenBy(application.pid);
  const { status } = await bench.say('Look again and again');
  expect(status).toBe('succeeded');
  const written = (await writtenBy(application.pid)) - before;
  note(`written by ${STEPS} steps`, { measured: kilobytes(written), baseline: '', budget: '5,000 kB' });
});

test('the installation', async () => {
  const root = resolve(import.meta.dirname, '../..');
  const list = ['ls', '--omit=dev', '--all', '--parseable'];
  const { stdout } = await promisify(execFile)('npm', list, { cwd: root, shell: process.platform === 'win32' });
  const packages = stdout.split('\n').filter((folder) => folder.includes('node_modules'));
  const sizes = await Promise.all(packages.map((folder) => sizeOf(folder, isInstalled)));
  const bytes = sizes.reduce((sum, size) => sum + size, 0);
  note('packages of an installation', { measured: kilobytes(bytes), baseline: '', budget: '260,000 kB' });
});

const kilobytes = (bytes: number) => `${Math.round(bytes / 1_000).toLocaleString('en')} kB`;

/** Users get neither the packages of a package twice, nor what only developers read. */
const isInstalled = (path: string): boolean => !/[\\/]node_modules[\\/]|\.(map|[cm]?tsx?|md)$/.test(path);

/** Of the files in a folder. */
async function sizeOf(folder: string, counts: (path: string) => boolean = () => true): Promise<number> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const files = entries.filter(
    (entry) => entry.isFile() && counts(join(entry.parentPath, entry.name).slice(folder.length)),
  );
  const sizes = await Promise.all(files.map(async ({ parentPath, name }) => (await stat(join(parentPath, name))).size));
  return sizes.reduce((sum, size) => sum + size, 0);
}

/** What a process and those that it has started have sent to the disk. Only Linux tells. */
async function writtenBy(pid: number | undefined): Promise<number> {
  if (process.platform !== 'linux') return Number.NaN;
  const io = await readFile(`/proc/${pid}/io`, 'utf8');
  const children = await readFile(`/proc/${pid}/task/${pid}/children`, 'utf8');
  const others = await Promise.all((children.match(/\d+/g) ?? []).map((child) => writtenBy(Number(child))));
  return others.reduce((sum, bytes) => sum + bytes, Number(/^write_bytes: (\d+)/m.exec(io)?.[1]));
}
