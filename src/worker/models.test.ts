import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { writeModelsFile } from '../../tests/kit/scripted-provider-models.js';
import { Credentials } from './credentials.js';
import { readEnvironment } from './environment.js';
import { Models } from './models.js';

test('an address that the user corrects holds from the next run on', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'models-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const models = new Models(readEnvironment({ RURAVO_PI_AGENT_DIR: folder }), new Credentials());
  for (const address of ['http://127.0.0.1:1/v1', 'http://127.0.0.1:22/v1']) {
    await writeModelsFile(folder, address);
    expect(await models.find('openai', 'scripted')).toMatchObject({ baseUrl: address });
  }
});
