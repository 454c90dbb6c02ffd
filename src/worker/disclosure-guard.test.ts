import type { Model, StreamFunction, StreamOptions } from '@ulmira/pi-runtime';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { bindConnectionTransport } from './disclosure-guard.js';

const approved = { provider: 'openai', model: 'm', api: 'openai-responses', baseUrl: 'https://example.com/v1/' };
const model = { provider: 'openai', id: 'm', api: 'openai-responses', baseUrl: 'https://example.com/v1/' } as Model;

const platform = vi.fn(async (_address: string, _init?: RequestInit) => new Response('Hello'));
beforeEach(() => vi.stubGlobal('fetch', platform));
afterEach(() => {
  vi.unstubAllGlobals();
  platform.mockClear();
});

/** Has the session make one request, and gives the options with which the runtime would send it. */
function guard(authorize = async () => true, asked = model, more: StreamOptions = {}) {
  let options: StreamOptions = {};
  const streamFunction: StreamFunction = (_model, _context, given) => {
    options = given;
    return new ReadableStream();
  };
  const request = bindConnectionTransport(approved, authorize)(streamFunction);
  request(asked, { systemPrompt: '', messages: [], tools: [] }, more);
  return options;
}
const refusal = 'Connected-data disclosure is no longer authorized.';

test('every request of a conversation with account data asks whether it still may go out', async () => {
  const answers = [true, false];
  const authorize = vi.fn(async () => answers.shift() ?? false);
  const { onPayload, fetch, transport } = guard(authorize, model, { onPayload: () => ({ changed: true }) });
  expect(transport).toBe('sse');
  await expect(fetch?.('https://example.com/v1/responses')).rejects.toThrow(refusal); // nobody has seen its payload
  expect(await onPayload?.({}, model)).toEqual({ changed: true });
  await fetch?.('https://example.com/v1/responses', { method: 'POST' });
  await expect(fetch?.('https://example.com/v1/responses')).rejects.toThrow(refusal);
  expect(authorize.mock.calls).toEqual([[approved], [approved]]);
  expect(platform.mock.calls).toEqual([['https://example.com/v1/responses', { method: 'POST', redirect: 'error' }]]);
});

test.each([
  'https://example.com/v1x/responses',
  'https://example.com/v1/../v2',
  'https://user:word@example.com/v1/responses',
  'https://example.org/v1/responses',
  'http://example.com/v1/responses',
])('nothing goes to %s', async (address) => {
  const { onPayload, fetch } = guard();
  await onPayload?.({}, model);
  await expect(fetch?.(address)).rejects.toThrow(refusal);
  expect(platform).not.toHaveBeenCalled();
});

test('another model, another place of the same model and an unreviewed format are refused', async () => {
  expect(() => guard(undefined, { ...model, id: 'n' })).toThrow(refusal);
  await expect(guard().onPayload?.({}, { ...model, baseUrl: 'https://example.com/v2' })).rejects.toThrow(refusal);
  const google = { ...approved, api: 'google-generative-ai' };
  expect(() => bindConnectionTransport(google, async () => true)).toThrow(refusal);
});

test('a request that was stopped while the host thought does not go out', async () => {
  const stopped = new AbortController();
  const { onPayload, fetch } = guard(async () => {
    stopped.abort(new Error('Stopped.'));
    return true;
  });
  await onPayload?.({}, model);
  await expect(fetch?.('https://example.com/v1', { signal: stopped.signal })).rejects.toThrow('Stopped.');
  expect(platform).not.toHaveBeenCalled();
});
