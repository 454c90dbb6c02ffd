import { expect, test } from 'vitest';
import { diagnosticFetch, type TransportObservation, transportCauses } from './transport-diagnostics.js';

const coded = (code: string, cause?: unknown) => Object.assign(new TypeError('secret', { cause }), { code });

/** Makes one request and gives what was observed of it, with the error that reached the caller. */
async function watch(send: () => Promise<Response>, read = (response: Response): Promise<unknown> => response.text()) {
  const seen: TransportObservation[] = [];
  const request = diagnosticFetch(send, (observation) => {
    seen.push(observation);
    throw new Error('A bad observer');
  });
  const error: unknown = await request('https://example.com')
    .then(read)
    .then(
      () => undefined,
      (failure) => failure,
    );
  return { seen, error };
}

const broken = (error: Error) =>
  new ReadableStream<Uint8Array>({
    pull(controller) {
      controller.enqueue(new TextEncoder().encode('Half'));
      controller.error(error);
    },
  });

test('a failed request is observed in its phase, and its caller notices nothing', async () => {
  const refused = coded('ECONNREFUSED');
  expect(await watch(() => Promise.reject(refused))).toEqual({
    seen: [{ phase: 'connect', elapsedMs: expect.any(Number), causes: [{ name: 'TypeError', code: 'ECONNREFUSED' }] }],
    error: refused,
  });
  expect(await watch(async () => new Response('Slow down', { status: 429 }))).toEqual({
    seen: [{ phase: 'http', elapsedMs: expect.any(Number), status: 429 }],
  });
  const reset = coded('ECONNRESET');
  expect(await watch(async () => new Response(broken(reset)))).toMatchObject({
    seen: [{ phase: 'stream', status: 200, causes: [{ code: 'ECONNRESET' }] }],
    error: reset,
  });
  const cancelled = await watch(
    async () => new Response(new ReadableStream({ cancel: () => Promise.reject(reset) })),
    async (response) => response.body?.cancel().catch(() => {}),
  );
  expect(cancelled).toEqual({ seen: [] });
});

test('a watched response is like the one that came', async () => {
  const headers = { 'x-request-id': '7' };
  const came = Object.defineProperty(new Response('Hello', { status: 201, headers }), 'url', {
    value: 'https://a.b/c',
  });
  const response = await diagnosticFetch(
    async () => came,
    () => {},
  )('https://a.b/c');
  expect(response).toMatchObject({ url: 'https://a.b/c', status: 201, redirected: false, type: came.type });
  expect([response.headers.get('x-request-id'), await response.text()]).toEqual(['7', 'Hello']);
});

test('causes tell names and codes of known shapes, eight at most, each error once', () => {
  const several = new AggregateError([coded('ENOTFOUND'), coded('enotfound'), 'text'], 'secret');
  several.cause = several;
  expect(transportCauses(coded('UND_ERR_SOCKET', several))).toEqual([
    { name: 'TypeError', code: 'UND_ERR_SOCKET' },
    { name: 'AggregateError' },
    { name: 'TypeError', code: 'ENOTFOUND' },
    { name: 'TypeError' },
  ]);
  const deep = Array.from({ length: 10 }).reduce<Error>((cause) => coded('EPIPE', cause), new RangeError());
  expect(transportCauses(deep)).toHaveLength(8);
  expect(transportCauses(new RangeError('secret'))).toEqual([{ name: 'Error' }]);
});
