import type { LookupFunction } from 'node:net';
import type { Dispatcher } from 'undici';
import type { Model, StreamOptions } from '../types.js';
import { beginningOf, SilenceWatch, watchedBody } from './provider-stream.js';

type Fetch = typeof globalThis.fetch;
type Init = NonNullable<Parameters<Fetch>[1]>;

/** Some models think for many minutes before their first byte. An answer that has begun does not pause for so long. */
const LIMITS = { headersTimeout: 20 * 60_000, bodyTimeout: 5 * 60_000 };
/** All that is shown of a refusal stands in its beginning. */
const MAX_REFUSAL_BYTES = 2 ** 18;
/** Where local models are. No proxy can reach them, and few people name them in NO_PROXY. */
const THIS_COMPUTER = 'localhost,127.0.0.1,[::1]';
const PROXY_VARIABLES = ['http_proxy', 'https_proxy', 'no_proxy'];

let current: { proxies: string; dispatcher: Dispatcher } | undefined;

const proxiesNow = (): string =>
  PROXY_VARIABLES.map((name) => process.env[name] ?? process.env[name.toUpperCase()]).join('\n');
/** Most programs take "proxy.example:8080", too, and so it stands in many an environment. */
const asAddress = (proxy = ''): string => (/^$|:\/\//.test(proxy) ? proxy : `http://${proxy}`);
/** Whether a proxy is named: the last variable only says what needs none. */
const hasProxy = (proxies = proxiesNow()): boolean => proxies.split('\n').slice(0, 2).join('') !== '';

/** Connections that go through the proxy which the environment names, read again when it changes. */
async function dispatcher(): Promise<Dispatcher> {
  const proxies = proxiesNow();
  if (current?.proxies !== proxies) current = { proxies, dispatcher: await connections(hasProxy(proxies)) };
  return current.dispatcher;
}

async function connections(hasProxy: boolean, lookup?: LookupFunction): Promise<Dispatcher> {
  const options = { ...LIMITS, ...(lookup && { connect: { lookup } }) };
  if (hasProxy) {
    const { default: undici } = await import('undici');
    const [http, https, direct = ''] = proxiesNow().split('\n');
    return new undici.EnvHttpProxyAgent({
      ...options,
      httpProxy: asAddress(http),
      httpsProxy: asAddress(https),
      proxyTunnel: false, // most proxies open tunnels for HTTPS alone, and many a local model is on another computer
      factory: (origin, more) => new undici.Pool(origin, { ...more, ...LIMITS }), // they are forgotten without a tunnel
      noProxy: direct === '*' ? direct : `${direct},${THIS_COMPUTER}`,
    });
  }
  // All of the package takes three times as long to load, and the first answer of a session waits for it.
  const { default: Agent } = await import('undici/lib/dispatcher/agent.js');
  return new Agent(options);
}

/**
 * The platform's fetch through the proxy that the environment names. It follows no redirect: a secret would go along.
 * For what does not go through a proxy, `lookup` can say where a name leads.
 */
export async function proxiedFetch(url: string, init: Init, lookup?: LookupFunction): Promise<Response> {
  const through = await (lookup ? connections(hasProxy(), lookup) : dispatcher());
  return fetch(url, { ...init, redirect: 'manual', dispatcher: through } as Init);
}

/**
 * The last function before the wire, beneath the provider packages. It shows the finished body to `onPayload`, follows
 * no redirect (the key would go along) and reports each response. A caller's own `fetch` gets the same `init`, proxy
 * included.
 */
export function providerFetch(model: Model, { fetch, onPayload, onResponse, onSilence }: StreamOptions): Fetch {
  return async (input, init: Init = {}) => {
    let { body } = init;
    if (typeof body === 'string') {
      if (onPayload) {
        const payload: unknown = JSON.parse(body);
        body = JSON.stringify((await onPayload(payload, model)) ?? payload);
      }
      body = withWholeCharacters(body);
    }
    // Looked up at each call: the platform's fetch may be replaced while the program runs.
    const send = fetch ?? globalThis.fetch;
    const sent = { ...init, body, redirect: 'manual', dispatcher: await dispatcher() } as Init;
    const silence = new SilenceWatch(onSilence);
    try {
      const response = await send(input, sent);
      silence.heard();
      onResponse?.({ status: response.status, headers: Object.fromEntries(response.headers) });
      return await expectStream(response, silence);
    } catch (error) {
      silence.end();
      throw error;
    }
  };
}

/** An answer that was cut off can end in half a character, and providers refuse every conversation that holds one. */
const withWholeCharacters = (json: string): string =>
  json.replace(/(\\+)ud[89a-f][0-9a-f]{2}/g, (found, slashes: string) =>
    slashes.length % 2 === 1 ? `${slashes.slice(1)}\ufffd` : found,
  );

/** Gateways and the sign-in pages of networks say "200" too, and then something else than an answer. */
async function expectStream(response: Response, silence: SilenceWatch): Promise<Response> {
  const { body, ok, headers } = response;
  if (!body) {
    silence.end();
    return response;
  }
  if (ok && !/json|html/.test(headers.get('content-type') ?? '')) {
    return new Response(watchedBody(body, silence), response);
  }
  const responseBody = await beginningOf(body, ok ? undefined : MAX_REFUSAL_BYTES);
  silence.end();
  if (!ok) return new Response(responseBody, response);
  if (!/^\s*[[{<]/.test(responseBody)) return new Response(responseBody, response); // an answer under a wrong name
  if (responseBody.trimStart().startsWith('<')) {
    throw new Error('A web page came instead of an answer. Does the network ask for a sign-in?');
  }
  throw Object.assign(new Error('The response holds no answer.'), { responseBody });
}
