import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { startApplication } from '../kit/application.js';

const shipped = resolve(import.meta.dirname, '../../packages/pi-runtime');
let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'release-'));
  onTestFinished(() => rm(folder, { recursive: true }));
});

/** A release that is the shipped runtime, but for what the given lines do to it. */
async function release(version: string, changes = ''): Promise<void> {
  const { name, exports } = JSON.parse(await readFile(join(shipped, 'package.json'), 'utf8'));
  await mkdir(join(folder, 'dist'), { recursive: true });
  for (const { default: file } of Object.values<{ default: string }>(exports)) {
    const source = JSON.stringify(pathToFileURL(join(shipped, file)).href);
    const isMain = file.endsWith('/index.js');
    await writeFile(
      join(folder, file),
      `export * from ${source};\n${isMain ? `import * as shipped from ${source};\n${changes}` : ''}`,
    );
  }
  await writeFile(join(folder, 'package.json'), JSON.stringify({ name, version, type: 'module', exports }));
}

test('a release from a local folder is tried out, installed and used from the next start on', async () => {
  const application = await startApplication({ RURAVO_PI_PACKAGE: folder });
  const install = async (version: string) => {
    expect(await application.ask('pi.runtime.check')).toMatchObject({ latest: version, phase: 'idle' });
    await application.ask('pi.runtime.install', { version });
    const status = () => application.ask('pi.runtime.status');
    await expect.poll(async () => (await status()).phase, { timeout: 100_000 }).toMatch(/ready|failed/);
    return status();
  };
  await release('1.5.0');
  expect(await install('1.5.0')).toMatchObject({ next: '1.5.0', restartRequired: true, phase: 'ready' });
  await release(
    '1.6.0',
    `export const createAgentSession = async (options) => {
      const { session } = await shipped.createAgentSession(options);
      return { session: Object.assign(session, { clearQueue: undefined }) };
    };`,
  );
  expect(await install('1.6.0')).toMatchObject({ next: '1.5.0', phase: 'failed' });

  await application.stop();
  await application.start();
  expect(await application.ask('pi.runtime.status')).toMatchObject({ current: '1.5.0', phase: 'idle' });
  expect((await application.ask('provider.status')).runtime.version).toBe('1.5.0');
});
