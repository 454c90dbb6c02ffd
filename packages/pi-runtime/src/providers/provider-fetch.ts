import type { Dispatcher } from 'undici';
import type { Model, StreamOptions } from '../types.js';

type Fetch = typeof globalThis.fetch;
type Init = NonNullable<Parameters<Fetch>[1]>;

/** A model may think for many minutes before its next byte; the platform's own limit is five. */
const SILENCE_LIMIT_MS = 20 * 60_000;
const PROXY_VARIABLES = ['http_proxy', 'https_proxy', 'no_proxy'];

let current: { proxies: string; dispatcher: Dispatcher } | undefined;

/** Connections that go through the proxy which the environment names, read again when it changes. */
async function dispatcher(): Promise<Dispatcher> {
  const proxies = PROXY_VARIABLES.map((name) => process.env[name] ?? process.env[name.toUpperCase()]).join('\n');
  if (current?.proxies !== proxies) {
    const { EnvHttpProxyAgent } = await import('undici');
    const limits = { headersTimeout: SILENCE_LIMIT_MS, bodyTimeout: SILENCE_LIMIT_MS };
    current = { proxies, dispatcher: new EnvHttpProxyAgent(limits) };
  }
  return current.dispatcher;
}

/** The platform's fetch through the proxy that the environment names. It follows no redirect: a secret would go along. */
export async function proxiedFetch(url: string, init: Init): Promise<Response> {
  return fetch(url, { ...init, redirect: 'manual', dispatcher: await dispatcher() } as Init);
}

/**
 * The last function before the wire, beneath the provider packages. It shows the finished body to `onPayload`, follows
 * no redirect (the key would go along) and reports each response. A caller's own `fetch` gets the same `init`, proxy
 * included.
 */
export function providerFetch(model: Model, { fetch, onPayload, onResponse }: StreamOptions): Fetch {
  return async (input, init: Init = {}) => {
    let { body } = init;
    if (onPayload && typeof body === 'string') {
      const payload: unknown = JSON.parse(body);
      body = JSON.stringify((await onPayload(payload, model)) ?? payload);
    }
    // Looked up at each call: the platform's fetch may be replaced while the program runs.
    const send = fetch ?? globalThis.fetch;
    const sent = { ...init, body, redirect: 'manual', dispatcher: await dispatcher() } as Init;
    const response = await send(input, sent);
    onResponse?.({ status: response.status, headers: Object.fromEntries(response.headers) });
    return response;
  };
}
