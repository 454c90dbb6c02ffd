import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cp, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';

it.skipIf(process.platform === 'win32')('ends after Ctrl+C only when npm has taken back its work', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'ulmira-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  for (const path of ['scripts', 'package.json', 'package-lock.json', 'src/platform/linux-browsers.json']) {
    await cp(path, join(folder, path), { recursive: true });
  }
  const npm = `#!${process.execPath}
    process.on('SIGINT', () => setTimeout(() => { console.log('taken back'); process.exit(1); }, 500));
    setInterval(() => {}, 1000);
    console.log('installing');`;
  await writeFile(join(folder, 'npm'), npm, { mode: 0o700 });

  const preparing = spawn(process.execPath, [join(folder, 'scripts/prepare.mjs')], {
    env: { ...process.env, PATH: [folder, process.env.PATH].join(delimiter) },
    stdio: ['ignore', 'pipe', 'ignore'],
    detached: true, // with a group of its own, as in a terminal
  });
  let said = '';
  preparing.stdout.on('data', (chunk) => {
    if (!said) process.kill(-(preparing.pid as number), 'SIGINT');
    said += chunk;
  });
  expect(await once(preparing, 'exit')).toEqual([1, null]);
  expect(said).toBe('installing\ntaken back\n');
});
