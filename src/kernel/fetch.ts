import { isUtf8 } from 'node:buffer';
import { Deadline } from './deadline.js';
import { CodedError } from './errors.js';

export interface FetchOptions {
  method?: string;
  headers?: Readonly<Record<string, string>>;
  body?: string | Uint8Array<ArrayBuffer>;
  /** From the first byte sent to the last one received. */
  timeoutMs: number;
  /** The size of the body, after decompression. */
  maxBytes: number;
  signal?: AbortSignal | undefined;
  /** Sends the request; the platform's own without it. */
  fetch?: (url: string, init: RequestInit) => Promise<Response>;
}

export interface FetchedResponse {
  /** Any status but a redirect; whether it means success is for the caller to judge. */
  status: number;
  headers: Headers;
  body: Buffer;
}

/** `redirect`: the address to which it leads is the only parameter. */
export class FetchError extends CodedError<'unreachable' | 'redirect' | 'time-limit' | 'too-large' | 'aborted'> {}

/** One HTTP request, read to its end. A redirect is refused, since it leads where nobody has agreed to go. */
export async function fetchWhole(url: string | URL, options: FetchOptions): Promise<FetchedResponse> {
  const { method, headers, body, timeoutMs, maxBytes, signal, fetch = globalThis.fetch } = options;
  const deadline = new Deadline({
    signal,
    timeoutMs,
    late: new FetchError('time-limit', `No answer within ${timeoutMs} ms.`),
    stopped: new FetchError('aborted', 'The request was stopped by its caller.'),
  });
  try {
    const response = await fetch(String(url), { method, headers, body, redirect: 'manual', signal: deadline.signal });
    const location = response.status >= 300 && response.status < 400 ? response.headers.get('location') : null;
    if (location !== null) throw new FetchError('redirect', 'The server answered with a redirect.', [location]);
    const chunks: Uint8Array[] = [];
    let bytes = 0;
    for await (const chunk of response.body ?? []) {
      bytes += chunk.length;
      if (bytes > maxBytes) throw new FetchError('too-large', `The answer is larger than ${maxBytes} bytes.`);
      chunks.push(chunk);
    }
    return { status: response.status, headers: response.headers, body: Buffer.concat(chunks) };
  } catch (error) {
    if (error instanceof FetchError) throw error;
    throw new FetchError('unreachable', reasonOf(error), [], { cause: error });
  } finally {
    deadline.end(); // closes the connection of an answer that was not read to its end
  }
}

/** `fetch` says no more than "fetch failed"; what happened stands one level below. */
function reasonOf(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  return error.cause instanceof Error && error.cause.message ? error.cause.message : error.message;
}

const namedCharset = /charset=["']?([\w-]+)/i;
const charsetOfPage = /<meta\b[^>]*?charset=["']?([\w-]+)/i;

/** What the answer says, in the characters that its server names, or the page itself. Old programs name none. */
export function textOf({ headers, body }: Pick<FetchedResponse, 'headers' | 'body'>): string {
  const named =
    namedCharset.exec(headers.get('content-type') ?? '') ?? charsetOfPage.exec(body.toString('latin1', 0, 1_024));
  const [, charset = isUtf8(body) ? 'utf-8' : 'windows-1252'] = named ?? [];
  try {
    return new TextDecoder(charset).decode(body);
  } catch {
    return new TextDecoder().decode(body); // no such characters are known
  }
}
