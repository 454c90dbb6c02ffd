import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readlink } from 'node:fs/promises';
import { join } from 'node:path';
import { build } from 'esbuild';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { AppWindow } from './desktop.js';
import { Lab } from './lab.fixture.js';

let lab: Lab;
beforeAll(async () => {
  lab = await Lab.open();
});
afterAll(() => lab.close());

const browserOf = async (folder: string) =>
  Number((await readlink(join(folder, 'browser/SingletonLock'))).split('-').pop());
const isRunning = (pid: number) => {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
};
const closed = (window: AppWindow) => new Promise<void>((resolve) => window.once('closed', resolve));
const draft = () => localStorage.getItem('draft');

test('a window that was closed opens again with what the page had saved', async () => {
  const first = await lab.window();
  await lab.run(first, () => localStorage.setItem('draft', 'half a sentence'));
  await Promise.all([closed(first), first.close()]);
  await first.show(); // too late, and no failure
  const second = await lab.window();
  expect(await lab.run(second, draft)).toBe('half a sentence');
  await second.close();
});

test('a browser that is killed closes its windows, and the next one starts cleanly', async () => {
  const windows = [await lab.window('one'), await lab.window('two')];
  const gone = Promise.all(windows.map(closed));
  process.kill(await browserOf(lab.folder), 'SIGKILL');
  await gone;
  expect(lab.windows.all).toEqual([]);
  const next = await lab.window('one');
  expect(await lab.run(next, draft)).toBe('half a sentence');
});

test('a host that is killed leaves no browser behind, and the next one starts at once', async () => {
  const abandoned = await Lab.open();
  const program = join(abandoned.folder, 'host.mjs');
  const contents = `
    import { BrowserWindows } from './browser-windows.js';
    import { PageFiles } from './page-files.js';
    import { PageRequests } from './page-requests.js';
    const folder = ${JSON.stringify(abandoned.folder)};
    const requests = new PageRequests('https://lab.invalid', new PageFiles(folder), () => undefined);
    const bridge = { name: 'ruravo', requests: [], events: [] };
    const windows = new BrowserWindows({ profile: folder + '/browser', headless: true, requests, bridge, host: {} });
    await windows.open({ name: 'lab', width: 800, height: 600 }).opened;
    console.log('open');`;
  const stdin = { contents, resolveDir: import.meta.dirname };
  await build({ stdin, bundle: true, platform: 'node', format: 'esm', outfile: program });
  const host = spawn(process.execPath, [program], { stdio: ['ignore', 'pipe', 'inherit'] });
  await once(host.stdout, 'data');
  const browser = await browserOf(abandoned.folder);
  host.kill('SIGKILL');
  await abandoned.window();
  expect(isRunning(browser)).toBe(false);
  expect(await browserOf(abandoned.folder)).not.toBe(browser);
  await abandoned.close();
});
