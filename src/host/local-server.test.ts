import { once } from 'node:events';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, it, onTestFinished } from 'vitest';
import { endpointKeyPath, endpointProof, socketPath } from '../contracts/paths.js';
import { type RequestHandler, startLocalServer } from './local-server.js';

const IDLE_MS = 100;

/** The address of a server, and its folder, until the test has ended. */
async function serve(handler: RequestHandler): Promise<{ path: string; folder: string }> {
  const folder = await mkdtemp(join(tmpdir(), 'ulmira-'));
  const server = await startLocalServer(folder, handler, IDLE_MS);
  onTestFinished(async () => {
    await server.close();
    await rm(folder, { recursive: true });
  });
  return { path: socketPath(folder), folder };
}

it('hangs up on a caller that falls silent, but not while its request is being answered', async () => {
  const { path } = await serve(async (request) => {
    await wait(3 * IDLE_MS);
    return JSON.stringify(request);
  });
  const silent = connect(path).resume();
  silent.write('{"half": ');
  await once(silent, 'close');
  expect(silent.bytesRead).toBe(0);

  const patient = connect(path).setEncoding('utf8');
  patient.write('{"whole": 1}\n');
  expect(await once(patient, 'data')).toEqual(['{"whole":1}\n']);
});

it('shows a caller that it can read the data directory', async () => {
  const { path, folder } = await serve(async () => '"a request"');
  const ask = async () => {
    const caller = connect(path).setEncoding('utf8');
    caller.write('{"prove": "question"}\n');
    return JSON.parse(String(await once(caller, 'data')));
  };
  expect(await ask()).toBe('a request'); // only Windows has such a file
  await writeFile(endpointKeyPath(folder), 'key');
  expect(await ask()).toEqual({ ok: true, data: endpointProof('key', 'question') });
});
