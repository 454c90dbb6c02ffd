import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { Browser } from './browser.js';
import { findBrowser } from './browser-program.js';

const page = 'http://form.example/';
const form = `<form>${['name', 'email', 'host', 'port', 'city'].map((name) => `<input name="${name}">`).join('')}</form>`;

test('the browser tells its maker neither who is signed in nor what a form asks for', async () => {
  const asked = new Set<string>();
  let shown = () => {};
  const isShown = new Promise<void>((resolve) => {
    shown = resolve;
  });
  const proxy = createServer(({ url = '' }, response) => {
    asked.add(new URL(url).host);
    response.setHeader('Content-Type', 'text/html').end(form);
    if (url === page) shown();
  });
  proxy.on('connect', ({ url = '' }, socket) => {
    asked.add(url);
    socket.destroy();
  });
  await once(proxy.listen(0, '127.0.0.1'), 'listening');
  const profile = await mkdtemp(join(tmpdir(), 'ulmira-silence-'));
  const args = [`--proxy-server=127.0.0.1:${(proxy.address() as AddressInfo).port}`, `--app=${page}`];
  const browser = await Browser.start({ program: await findBrowser(), profile, headless: true, args });
  try {
    await isShown;
    await wait(2_000); // it would do so at once
    expect([...asked].filter((host) => /^(accounts|content-autofill)\./.test(host))).toEqual([]);
  } finally {
    await browser.close();
    proxy.close();
    await rm(profile, { recursive: true, force: true, maxRetries: 5 });
  }
});
