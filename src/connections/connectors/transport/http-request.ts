import { FetchError, type FetchedResponse, fetchWhole, textOf } from '../../../kernel/fetch.js';
import { ConnectionReadError } from '../../errors.js';
import { writeExactly } from '../data-contract/exact-json.js';
import { render, renderValue } from '../data-contract/templates.js';
import type { ConnectorCall } from './connector-calls.js';
import { CALL_MS, MAX_ANSWER_BYTES } from './run-cli.js';

/** Where the request goes. No value can lead it out of the address that the user has approved, or to another place there. */
export function requestUrl({ definition: { baseUrl = '' }, operation, parameters }: ConnectorCall): URL {
  const { origin, pathname } = new URL(baseUrl);
  const base = pathname.replace(/\/$/, '');
  const path = render(operation.path ?? '/', { parameters }, { encode: true });
  const url = new URL(origin + base + path);
  const [place = ''] = path.split(/[?#]/);
  const climbs = place.split(/[/\\]/).some((segment) => /^(\.|%2e){1,2}$/i.test(segment));
  if (climbs || url.origin !== origin || !url.pathname.startsWith(`${base}/`)) {
    throw new ConnectionReadError('forbidden');
  }
  for (const [name, template] of Object.entries(operation.query ?? {})) {
    url.searchParams.set(name, render(template, { parameters }));
  }
  return url;
}

function requestHeaders({ definition: { auth }, operation }: ConnectorCall, secret = ''): Record<string, string> {
  return {
    Accept: 'application/json, text/plain, text/csv',
    ...(operation.body && { 'Content-Type': 'application/json' }),
    ...(auth.kind === 'bearer' && { Authorization: `Bearer ${secret}` }),
    ...(auth.kind === 'basic' && { Authorization: `Basic ${Buffer.from(secret).toString('base64')}` }),
    ...(auth.kind === 'api-key' && auth.key && { [auth.key]: secret }),
  };
}

function requestBody({ operation, parameters }: ConnectorCall): string | undefined {
  const members = Object.entries(operation.body ?? {}).map(([name, template]) => [
    name,
    renderValue(template, { parameters }),
  ]);
  return operation.body && writeExactly(Object.fromEntries(members));
}

export async function sendRequest(call: ConnectorCall, url: URL, secret: string | undefined): Promise<string> {
  const { operation, signal } = call;
  const body = requestBody(call);
  let answer: FetchedResponse;
  try {
    answer = await fetchWhole(url, {
      method: operation.method,
      headers: requestHeaders(call, secret),
      body,
      signal,
      timeoutMs: CALL_MS,
      maxBytes: MAX_ANSWER_BYTES,
    });
  } catch (error) {
    if (signal?.aborted) throw new ConnectionReadError('cancelled');
    const isTooLarge = error instanceof FetchError && error.code === 'too-large';
    throw new ConnectionReadError(isTooLarge ? 'too-large' : 'unreachable');
  }
  const { status } = answer;
  if (status === 401 || status === 403) throw new ConnectionReadError('needs-login');
  if (status === 404 || status === 410) throw new ConnectionReadError('gone');
  if (status < 200 || status > 299) throw new ConnectionReadError('unreachable');
  return textOf(answer);
}
