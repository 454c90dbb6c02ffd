import { once } from 'node:events';
import { stat } from 'node:fs/promises';
import { connect } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { Application } from '../kit/application.js';

let application: Application;
beforeAll(async () => {
  application = await Application.create();
  await application.start();
});
afterAll(() => application.remove());

/** Sends the pieces one after the other, each in a packet of its own, and gives all that comes back. */
async function exchange(pieces: Iterable<string | Uint8Array>): Promise<string> {
  const socket = connect(application.socket);
  let reply = '';
  socket.setEncoding('utf8').on('data', (text) => {
    reply += text;
  });
  const closed = once(socket, 'close');
  for (const piece of pieces) {
    socket.write(piece);
    await wait(0);
  }
  await closed;
  return reply;
}

const status = '{"operation":"app.status"}';
const refused = /^\{"ok":false,"error":\{"code":"INVALID_REQUEST","operation":"request".*\}\n$/;

it('opens its socket to the user alone', async () => {
  expect((await stat(application.socket)).mode & 0o777).toBe(0o600);
});

it('takes a request in whatever pieces it comes', async () => {
  const renamed = Buffer.from('{"operation":"settings.update","input":{"workspaceName":"網路 🛰️ büro"}}\n');
  const bytes = Array.from(renamed, (_, index) => renamed.subarray(index, index + 1));
  expect(JSON.parse(await exchange(bytes))).toMatchObject({ ok: true, data: { workspaceName: '網路 🛰️ büro' } });
  expect(await application.ask('settings.get')).toMatchObject({ workspaceName: '網路 🛰️ büro' });
});

it('serves 32,768 bytes and refuses one more without waiting for the line to end', async () => {
  expect(await exchange([`${status.padEnd(32_768)}\n`])).toMatch(/^\{"ok":true/);
  expect(await exchange([status.padEnd(32_769)])).toMatch(refused);
});

it.each([
  ['no JSON', ['rubbish\n']],
  ['no UTF-8', [Buffer.from('{"operation":"app.status\xff"}\n', 'latin1')]],
  ['an empty line', ['\n']],
  ['two requests at once', [`${status}\n${status}\n`]],
  ['a field too many', ['{"operation":"app.status","inputs":{}}\n']],
  ['an unknown operation', ['{"operation":"app.Status"}\n']],
])('refuses %s', async (_, pieces) => {
  expect(await exchange(pieces)).toMatch(refused);
});

it('answers the first of two requests, and a caller that has closed its own side', async () => {
  expect((await exchange([`${status}\n`, `${status}\n`])).trim().split('\n')).toHaveLength(1);

  const socket = connect(application.socket).setEncoding('utf8');
  socket.end(`${status}\n`);
  expect(await once(socket, 'data')).toEqual([expect.stringMatching(/^\{"ok":true/)]);
});

it('gives no reply to half a request', async () => {
  const socket = connect(application.socket).resume();
  socket.end(status);
  await once(socket, 'close');
  expect(socket.bytesRead).toBe(0);
});
