import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { startApplication } from '../kit/application.js';

test('an import that is killed at some moment and repeated makes one whole agent', async () => {
  const application = await startApplication();
  const folders = async () =>
    (await readdir(join(application.directory, 'agents'))).map((name) => join('agents', name));
  const before = (await folders()).length;
  const { id: agentId, directory } = await application.ask('agents.create', { name: 'Traveller' }, 'traveller');
  await mkdir(join(directory, 'skills/pictures'));
  for (let index = 0; index < 50; index++) {
    await writeFile(join(directory, 'skills/pictures', `${index}.png`), Buffer.alloc(50_000, index));
  }
  const path = join(application.directory, 'agent.kestrov');
  await application.ask('agents.export', { agentId, path });
  const { digest } = await application.ask('agents.import.preview', { path });

  const moments = [100, 400, 800];
  for (const moment of moments) {
    const request = () => application.ask('agents.import', { path, review: { digest } }, `at-${moment}`);
    const interrupted = request().catch(() => undefined);
    await wait(moment);
    await application.kill();
    await interrupted;
    await application.start();
    const result = await request();
    expect(await request()).toEqual(result);
  }
  const all = await folders();
  expect(all).toHaveLength(before + 1 + moments.length);
  for (const folder of all.filter((name) => name.includes('Traveller'))) {
    const picture = await readFile(join(application.directory, folder, 'skills/pictures/49.png'));
    expect(picture.equals(Buffer.alloc(50_000, 49))).toBe(true);
  }
});
