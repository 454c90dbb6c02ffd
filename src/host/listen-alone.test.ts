import { mkdtemp, rename, rm, stat } from 'node:fs/promises';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { listen } from './listen.js';
import { listenAlone, OwnerRunning } from './listen-alone.js';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'ulmira-'));
});
afterEach(() => rm(folder, { recursive: true }));

/** The file that a killed process leaves. */
async function deadSocket(): Promise<string> {
  const path = join(folder, 'dead.sock');
  const server = createServer();
  await listen(server, join(folder, 'living.sock'));
  await rename(join(folder, 'living.sock'), path);
  await new Promise((closed) => server.close(closed));
  expect((await stat(path)).isSocket()).toBe(true);
  return path;
}

it('gives a dead socket to exactly one of many that come at once', async () => {
  const path = await deadSocket();
  const servers = Array.from({ length: 20 }, () => createServer((socket) => socket.on('error', () => {}).end('here')));
  const results = await Promise.allSettled(servers.map((server) => listenAlone(server, [path], folder)));
  const refused = results.flatMap((result) => (result.status === 'rejected' ? [result.reason] : []));
  expect(refused).toHaveLength(19);
  for (const reason of refused) expect(reason).toBeInstanceOf(OwnerRunning);

  const answer = await new Promise((resolve) => connect(path).on('data', (data) => resolve(String(data))));
  expect(answer).toBe('here');
  for (const server of servers) server.close();
});

it('cannot be kept from listening by a name that another account could guess', async () => {
  const path = join(folder, 'ruravo.sock');
  const others = [`\0${basename(path)}.turn`, `\0ruravo-${folder}`].map((name) => createServer().listen(name));
  const server = createServer();
  await listenAlone(server, [path], folder);
  for (const open of [server, ...others]) open.close();
});
