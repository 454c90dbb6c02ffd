import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, it, onTestFinished } from 'vitest';
import { socketPath } from '../contracts/paths.js';
import { startLocalServer } from './local-server.js';

const IDLE_MS = 100;

it('hangs up on a caller that falls silent, but not while its request is being answered', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'ulmira-'));
  const path = socketPath(folder);
  const handler = async (request: unknown) => {
    await wait(3 * IDLE_MS);
    return JSON.stringify(request);
  };
  const server = await startLocalServer(folder, handler, IDLE_MS);
  onTestFinished(async () => {
    await server.close();
    await rm(folder, { recursive: true });
  });

  const silent = connect(path).resume();
  silent.write('{"half": ');
  await once(silent, 'close');
  expect(silent.bytesRead).toBe(0);

  const patient = connect(path).setEncoding('utf8');
  patient.write('{"whole": 1}\n');
  expect(await once(patient, 'data')).toEqual(['{"whole":1}\n']);
});
