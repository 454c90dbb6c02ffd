import { chown, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest';
import { endpointKeyPath, endpointProof } from '../contracts/paths.js';
import { send } from './send.js';

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'ulmira-'));
});
afterAll(() => rm(folder, { recursive: true }));

/** An application that says `reply`, whatever it is asked, and hangs up. */
async function answering(reply: string): Promise<{ path: string; asked: () => number }> {
  const path = join(folder, `${Math.random()}.sock`);
  let asked = 0;
  const server = createServer((socket) => {
    asked++;
    socket.on('error', () => {});
    socket.once('data', () => socket.end(reply));
  });
  await new Promise<void>((listening) => server.listen(path, listening));
  onTestFinished(() => new Promise((closed) => server.close(() => closed())));
  return { path, asked: () => asked };
}

const success = '{"ok":true,"data":null}';

it.each([
  ['a reply of 32,768 bytes', success.padEnd(32_768), success],
  ['one more byte', success.padEnd(32_769), 'INTERNAL_ERROR'],
  ['no JSON', 'rubbish', 'INTERNAL_ERROR'],
  ['null', 'null', 'INTERNAL_ERROR'],
  ['a success without data', '{"ok":true}', 'INTERNAL_ERROR'],
  ['a failure without a record', '{"ok":false,"error":""}', 'INTERNAL_ERROR'],
  ['neither success nor failure', '{"ok":1,"data":1}', 'INTERNAL_ERROR'],
])('reads %s', async (_, reply, expected) => {
  const { path } = await answering(`${reply}\n`);
  expect(JSON.stringify(await send(path, { operation: 'app.status' }))).toContain(expected);
});

it('takes half a reply for none', async () => {
  const { path } = await answering('{"ok":true,"data":1}');
  expect(await send(path, { operation: 'app.status' })).toMatchObject({ error: { code: 'APP_UNAVAILABLE' } });
});

const endless: { in?: object } = {}; // no version of Node can write it, while some write any list within lists
endless.in = endless;
it.each([
  ['long', { text: 'ü'.repeat(16_384) }, [], 'Request exceeds 32768 UTF-8 bytes.'],
  ['deep', endless, ['input'], 'nested too deeply'],
])('does not connect with a request that is too %s', async (_, input, invalidParameters, reason) => {
  const { path, asked } = await answering('');
  expect(await send(path, { operation: 'app.status', input })).toMatchObject({
    error: { code: 'INVALID_REQUEST', invalidParameters, message: expect.stringContaining(reason) },
  });
  expect(asked()).toBe(0);
});

it('on Windows, tells nothing to a program that cannot read the data directory', async () => {
  vi.stubEnv('RURAVO_DATA_DIR', folder);
  await writeFile(endpointKeyPath(folder), 'known to this user');
  const heard: string[] = [];
  const path = join(folder, 'pipe.sock');
  const serve = async (prove: (question: string) => string) => {
    const server = createServer((socket) =>
      socket.once('data', (line) => {
        heard.push(String(line));
        const { prove: question } = JSON.parse(String(line));
        socket.end(`${JSON.stringify({ ok: true, data: question ? prove(question) : 'done' })}\n`);
      }),
    );
    await new Promise<void>((listening) => server.listen(path, listening));
    const envelope = await send(path, { operation: 'provider.key.save', input: { key: 'sk-1' } }, 'win32');
    await new Promise((closed) => server.close(closed));
    return envelope;
  };
  expect(await serve((question) => endpointProof('a guess', question))).toMatchObject({ ok: false });
  expect(heard.join()).not.toContain('sk-1');
  expect(await serve((question) => endpointProof('known to this user', question))).toEqual({ ok: true, data: 'done' });
  await rm(endpointKeyPath(folder));
  expect(await serve(() => '')).toMatchObject({ error: { code: 'APP_UNAVAILABLE' } });
});

it('talks to nothing but a socket of its own user', async () => {
  const { path, asked } = await answering('{"ok":true,"data":1}\n');
  const link = join(folder, 'link');
  const file = join(folder, 'file');
  await Promise.all([symlink(path, link), writeFile(file, '')]);
  for (const other of [link, file, join(folder, 'missing')]) {
    expect(await send(other, { operation: 'app.status' })).toMatchObject({ error: { code: 'APP_UNAVAILABLE' } });
  }
  expect(asked()).toBe(0);
});

it.runIf(process.getuid?.() === 0)('does not tell its secrets to another account', async () => {
  const { path, asked } = await answering('{"ok":true,"data":1}\n');
  await chown(path, 12_345, 12_345);
  expect(await send(path, { operation: 'desktop.unlock' })).toMatchObject({ error: { code: 'APP_UNAVAILABLE' } });
  expect(asked()).toBe(0);
});
