import { createServer, type IncomingHttpHeaders, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createKivo, gatedKivo } from './kivo.js';

const question = { instructions: 'Choose.', criteria: { tea: 'Hot', none: 'Neither' } };
let server: Server;
let reply: () => { status?: number; body: unknown } | undefined;
let requests: { url?: string; headers: IncomingHttpHeaders; body: unknown }[];
let log: string[];
const environment = () => ({
  IBAHUNBT_MXG_JNT: ' key-1 ',
  CORVADIN_BASE_URL: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
});

beforeEach(async () => {
  requests = [];
  log = [];
  vi.spyOn(console, 'error').mockImplementation((line) => void log.push(line));
  server = createServer(async (request, response) => {
    const chunks: Buffer[] = [];
    for await (const chunk of request) chunks.push(chunk as Buffer);
    const { url, headers } = request;
    requests.push({ url, headers, body: JSON.parse(Buffer.concat(chunks).toString()) });
    const { status = 200, body } = reply() ?? {};
    if (body !== undefined) response.writeHead(status).end(JSON.stringify(body));
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  server.close();
  server.closeAllConnections();
});

const answers = (answer: object) => ({ body: { model: 'kivo-9', usage: {}, answers: { answer } } });

test('asks one question and gives the label that was chosen', async () => {
  reply = () => answers({ type: 'choice', choice: 'tea', confidence: 1 });
  const kivo = createKivo(environment());
  expect(kivo.enabled).toBe(true);
  expect(await kivo.choose({ request: 'Thirsty' }, question)).toEqual({ choice: 'tea', confidence: 1 });
  expect(log).toEqual(['[kivo] kivo-9 confidence=1.00']);
  expect(requests).toEqual([
    {
      url: '/v1/decide',
      headers: expect.objectContaining({ authorization: 'Bearer key-1' }),
      body: {
        model: 'kivo-latest',
        state: { request: 'Thirsty' },
        questions: [{ label: 'answer', type: 'choice', ...question }],
      },
    },
  ]);
});

test.each([
  ['another label', answers({ type: 'choice', choice: 'constructor', confidence: 0.9 }), []],
  ['too much confidence', answers({ type: 'choice', choice: 'tea', confidence: 1.2 }), []],
  ['another type', answers({ type: 'text', choice: 'tea', confidence: 0.9 }), []],
  ['no answers', { body: { model: 'kivo-9' } }, ['[kivo] request failed: ZodError']],
  ['a refusal', { status: 429, body: 'key-1' }, ['[kivo] request failed: 429']],
])('without an answer: %s', async (_, given, lines) => {
  reply = () => given;
  expect(await createKivo(environment()).choose({}, question)).toBeNull();
  expect(log).toEqual(lines);
});

test('gives up on a silent service after three seconds', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const choice = createKivo(environment()).choose({}, question);
  await new Promise<void>((arrived) => {
    reply = () => void arrived();
  });
  vi.advanceTimersByTime(2_999);
  expect(log).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(await choice).toBeNull();
  expect(log).toEqual(['[kivo] request failed: time-limit']);
});

test('asks nobody without a key, without an address, or while the user does not allow it', async () => {
  let isAllowed = false;
  const gated = gatedKivo(createKivo(environment()), () => isAllowed);
  const silent = [
    createKivo({ ...environment(), IBAHUNBT_MXG_JNT: '  ' }),
    createKivo({ IBAHUNBT_MXG_JNT: 'key-1' }),
    gated,
  ];
  expect(silent.map(({ enabled }) => enabled)).toEqual([false, true, false]);
  expect(await Promise.all(silent.map((kivo) => kivo.choose({}, question)))).toEqual([null, null, null]);
  expect(requests).toEqual([]);
  isAllowed = true;
  expect(gated.enabled).toBe(true);
});
