import { once } from 'node:events';
import { mkdtemp, rename, rm, stat, utimes } from 'node:fs/promises';
import { connect, createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { listen } from '../kernel/listen.js';
import { Endpoint, OwnerRunning } from './endpoint.js';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'ulmira-'));
});
afterEach(() => rm(folder, { recursive: true }));

const greet = (socket: Socket) => socket.on('error', () => {}).end('here');
const open = (...paths: string[]) => Endpoint.open(folder, paths, greet);

async function answerAt(path: string): Promise<string> {
  const [answer] = await once(connect(path), 'data');
  return String(answer);
}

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

it.each(['linux', 'darwin', 'win32'] as const)('on %s a second one finds the first', async (system) => {
  process.chdir(folder); // here, the pipe of Windows becomes a file with a strange name
  const path = system === 'win32' ? '\\\\.\\pipe\\ruravo' : join(folder, 'ruravo.sock');
  const begin = () => Endpoint.open(folder, [path], greet, { system });
  const first = await begin();
  expect(await answerAt(path)).toBe('here');
  await expect(begin()).rejects.toThrow(OwnerRunning);
  await first.close();
  await (await begin()).close();
  process.chdir(tmpdir());
});

it('takes over from one that ends at whatever moment', async () => {
  const path = join(folder, 'ruravo.sock');
  for (let turns = 0; turns < 50; turns++) {
    const ending = createServer();
    await listen(ending, path);
    const next = open(path).catch((error) => error);
    for (let turn = 0; turn < turns % 10; turn++) await new Promise(setImmediate);
    ending.close();
    const found = await next;
    if (found instanceof Endpoint) await found.close();
    else expect(found).toBeInstanceOf(OwnerRunning);
  }
});

it('gives a folder with a dead socket to exactly one of many that come at once', async () => {
  const path = await deadSocket();
  const results = await Promise.allSettled(Array.from({ length: 20 }, () => open(path)));
  const refused = results.flatMap((result) => (result.status === 'rejected' ? [result.reason] : []));
  expect(refused).toHaveLength(19);
  for (const reason of refused) expect(reason).toBeInstanceOf(OwnerRunning);
  expect(await answerAt(path)).toBe('here');
  for (const result of results) if (result.status === 'fulfilled') await result.value.close();
});

it('keeps the folder from those who look for its socket elsewhere, until it is closed', async () => {
  const first = await open(join(folder, 'one.sock'));
  await expect(open(join(folder, 'two.sock'))).rejects.toThrow(OwnerRunning);
  await first.close();
  await (await open(join(folder, 'two.sock'))).close();
});

it('listens at every address that it can have', async () => {
  const paths = [join(folder, 'x'.repeat(100)), join(folder, 'one.sock'), join(folder, 'two.sock')];
  const endpoint = await open(...paths);
  for (const path of paths.slice(1)) expect(await answerAt(path)).toBe('here');
  await endpoint.close();
});

it('keeps its sockets from being cleaned away, and makes those anew that are gone', async () => {
  const paths = [join(folder, 'kept.sock'), join(folder, 'gone.sock')] as const;
  const endpoint = await Endpoint.open(folder, paths, greet, { refreshMs: 20 });
  await utimes(paths[0], 0, 0);
  await rm(paths[1]);
  await vi.waitFor(async () => {
    expect((await stat(paths[0])).mtimeMs).toBeGreaterThan(Date.now() - 10_000);
    expect(await answerAt(paths[1])).toBe('here');
  });
  await endpoint.close();
});

it('cannot be kept from listening by a name that another account could guess', async () => {
  const path = join(folder, 'ruravo.sock');
  const others = [`\0${basename(path)}.turn`, `\0ruravo-${folder}`].map((name) => createServer().listen(name));
  const endpoint = await open(path);
  await endpoint.close();
  for (const other of others) other.close();
});
