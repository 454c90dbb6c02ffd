import { createServer, type RequestListener, type Server } from 'node:http';
import { gzipSync } from 'node:zlib';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { fetchWhole, textOf } from './fetch.js';

const routes: Record<string, RequestListener> = {
  '/echo': async (request, response) => {
    const chunks = await request.toArray();
    response.writeHead(404, { 'x-method': request.method }).end(Buffer.concat(chunks));
  },
  '/redirect': (_, response) => response.writeHead(302, { location: '/echo' }).end(),
  '/bomb': (_, response) =>
    response.writeHead(200, { 'content-encoding': 'gzip' }).end(gzipSync(Buffer.alloc(100_000))),
  '/silent': () => {},
  '/stalls': (_, response) => response.writeHead(200).write('beginning'),
  '/breaks': (_, response) => response.writeHead(200).write('beginning', () => response.destroy()),
};
let server: Server;
let origin: string;
beforeAll(async () => {
  server = createServer((request, response) => routes[request.url ?? '']?.(request, response));
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const address = server.address();
  origin = `http://127.0.0.1:${typeof address === 'object' ? address?.port : ''}`;
});
afterAll(() => {
  server.closeAllConnections();
  server.close();
});

test('gives any status with its headers and bytes', async () => {
  const options = { method: 'POST', body: 'héllo', timeoutMs: 5_000, maxBytes: 6 };
  const { status, headers, body } = await fetchWhole(`${origin}/echo`, options);
  expect([status, headers.get('x-method'), body.toString()]).toEqual([404, 'POST', 'héllo']);
});

test.each([
  ['redirect', '/redirect', () => ({})],
  ['too-large', '/bomb', () => ({})],
  ['time-limit', '/silent', () => ({ timeoutMs: 50 })],
  ['time-limit', '/stalls', () => ({ timeoutMs: 50 })],
  ['aborted', '/stalls', () => ({ signal: AbortSignal.timeout(50) })],
  ['aborted', '/echo', () => ({ signal: AbortSignal.abort() })],
  ['unreachable', '/breaks', () => ({})],
])('"%s" from %s', async (code, path, options) => {
  const request = fetchWhole(`${origin}${path}`, { timeoutMs: 5_000, maxBytes: 1_000, ...options() });
  await expect(request).rejects.toMatchObject({ code });
});

test('says why a server cannot be reached', async () => {
  await expect(fetchWhole('http://127.0.0.1:1', { timeoutMs: 5_000, maxBytes: 1 })).rejects.toThrow(
    /ECONNREFUSED|bad port/,
  );
});

test.each([
  ['text/html; charset="windows-1251"', '', 'Мир'],
  ['text/html', '<meta charset="windows-1251">', 'Мир'],
  ['text/plain; charset=no-such', 'Hello', 'Hello\ufffd\ufffd\ufffd'],
  ['text/plain', '', 'Ìèð'],
])('reads %s with %j in the characters of its writer', (type, beginning, text) => {
  const body = Buffer.concat([Buffer.from(beginning), Buffer.from([0xcc, 0xe8, 0xf0])]);
  expect(textOf({ headers: new Headers({ 'content-type': type }), body })).toContain(text);
});
