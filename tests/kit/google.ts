import { createHash, randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { writeFile } from 'node:fs/promises';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { onTestFinished } from 'vitest';
import { attachments, events, files, messages } from './google-world.js';

/**
 * What is left out is filled in by the server: status 200, no headers of its own, and `{}` as
 * body.
 */
interface Answer {
  readonly status?: number;
  readonly headers?: Readonly<Record<string, string>>;
  /** Text is sent as it is, everything else as JSON. */
  readonly body?: unknown;
}

interface Person {
  readonly sub: string;
  readonly email: string;
}
/**
 * One grant object stands behind all tokens of a sign-in, so a refreshed access token has the
 * scopes that were consented to.
 */
interface Grant extends Person {
  readonly scopes: readonly string[];
}

export const ana: Person = { sub: '1001', email: 'ana@north.example' };
export const ben: Person = { sub: '1002', email: 'ben@north.example' };
const scopeRoot = 'https://www.googleapis.com/auth/';

/**
 * The reason is at `error.errors[0].reason`, so that callers can tell apart refusals with the same
 * status. `headers` can carry something like Retry-After.
 */
export const refusal = (status: number, reason: string, headers = {}): Answer => ({
  ...{ status, headers },
  body: { error: { code: status, message: 'No.', errors: [{ reason }] } },
});

/** Stands in for Google until the test ends: its sign-in, its tokens and three of its services. */
export async function startGoogle(): Promise<GoogleStandIn> {
  const google = new GoogleStandIn();
  const server = createServer(async (request, response) => {
    const { status = 200, headers = {}, body } = await google.answer(request);
    response.writeHead(status, headers).end(typeof body === 'string' ? body : JSON.stringify(body ?? {}));
  });
  // Port 0 lets the system pick a free port, which is known only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  // Connections that are kept alive would otherwise hold the server open after `close`.
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  google.origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return google;
}

export class GoogleStandIn {
  origin = '';
  /** What was asked of the services, as path and query. */
  readonly asked: string[] = [];
  /** The token requests, by their kind. */
  readonly grants: string[] = [];
  /** Answers in place of the usual ones, to paths with this text in them. Each is given once. */
  readonly instead: { path: string; answer: Answer | Promise<Answer> }[] = [];
  /**
   * The query of the sign-in is kept with the grant, because the token request must match its
   * redirect address and its code challenge.
   */
  readonly #consents = new Map<string, { grant: Grant; query: URLSearchParams }>();
  readonly #refreshTokens = new Map<string, Grant>();
  readonly #accessTokens = new Map<string, Grant>();

  /**
   * Worked out at each read, since `origin` is empty until the server listens.
   */
  get client() {
    const addresses = { auth_uri: `${this.origin}/auth`, token_uri: `${this.origin}/token` };
    return { installed: { client_id: 'desk.example', client_secret: 'GOCSPX-hush', ...addresses } };
  }

  async writeClient(path: string): Promise<string> {
    await writeFile(path, JSON.stringify(this.client));
    return path;
  }

  /**
   * The user is on the page that the browser shows, signs in, and lets it go back. Gives what the application answers
   * there.
   */
  async consent(address: string, { person = ana, without = [] as readonly string[], refuses = false } = {}) {
    const { searchParams: query } = new URL(address);
    const back = new URL(query.get('redirect_uri') ?? '');
    // The state goes back unchanged, also with a refusal, so that the application can match the
    // answer to its request.
    back.searchParams.set('state', query.get('state') ?? '');
    if (refuses) back.searchParams.set('error', 'access_denied');
    else {
      // "email" is a short name, so it is taken out here and granted below under its full name.
      // `without` holds names that lack the root, such as "drive.readonly".
      const wanted = (query.get('scope') ?? '').split(' ').filter((scope) => scope !== 'email');
      const scopes = wanted.filter((scope) => !without.some((name) => scope === `${scopeRoot}${name}`));
      const code = randomUUID();
      this.#consents.set(code, { grant: { ...person, scopes: [...scopes, `${scopeRoot}userinfo.email`] }, query });
      back.searchParams.set('code', code);
    }
    // The application must be listening at its redirect address by now, or the fetch rejects.
    return (await fetch(back)).text();
  }

  /** Every token that was given so far has run out; with `forGood`, the sign-ins too. */
  expire({ forGood = false } = {}): void {
    // Grants are held by each token map on its own: after a plain `expire` a refresh token still
    // yields a new access token, but with `forGood` it gets `invalid_grant`.
    this.#accessTokens.clear();
    if (forGood) this.#refreshTokens.clear();
  }

  async answer(request: IncomingMessage): Promise<Answer> {
    const { pathname, searchParams: query } = new URL(request.url ?? '', this.origin);
    const place = this.instead.findIndex(({ path }) => (request.url ?? '').includes(path));
    // Taken out before anything is awaited, so two requests at the same time cannot get the same
    // answer.
    const [special] = place < 0 ? [] : this.instead.splice(place, 1);
    if (pathname === '/token') {
      const chunks = await request.toArray();
      // With a special answer `#token` does not run: no token is made, and `grants` does not grow.
      return (await special?.answer) ?? this.#token(new URLSearchParams(Buffer.concat(chunks).toString()));
    }
    // Token requests have returned by now, so `asked` holds none of them. The entries are decoded,
    // whereas `instead` is matched against the raw address.
    this.asked.push(decodeURIComponent(request.url ?? ''));
    const grant = this.#accessTokens.get(request.headers.authorization?.replace('Bearer ', '') ?? '');
    if (!grant) return refusal(401, 'authError');
    if (special) return special.answer;
    if (pathname === '/oauth2/v3/userinfo') return { body: { sub: grant.sub, email: grant.email } };
    // For an unknown service the name is empty, no scope fits, and the answer is 403.
    const [service = ''] = /(?<=^\/)(gmail|calendar|drive)/.exec(pathname) ?? [];
    if (!grant.scopes.includes(`${scopeRoot}${service}.readonly`)) return refusal(403, 'insufficientPermissions');
    // Split first and decoded afterwards, so an encoded slash stays inside its part. For
    // `/gmail/v1/users/me/messages/m1` this leaves users, me, messages, m1, and `mail` gets the
    // last two.
    const path = pathname.split('/').slice(3).map(decodeURIComponent);
    if (service === 'gmail') return mail(path.slice(2), query);
    return service === 'calendar' ? calendar(path, query) : drive(path.slice(1), query);
  }

  #token(form: URLSearchParams): Answer {
    const { client_id, client_secret } = this.client.installed;
    const kind = form.get('grant_type') ?? '';
    // Noted before the checks, so refused requests count too.
    this.grants.push(kind);
    if (form.get('client_id') !== client_id || form.get('client_secret') !== client_secret) {
      return { status: 401, body: { error: 'invalid_client' } };
    }
    const consent = this.#consents.get(form.get('code') ?? '');
    // A code is used up by its first request, even when the proof below fails.
    this.#consents.delete(form.get('code') ?? '');
    // The SHA-256 hash of the verifier, as base64url, must equal the challenge from the sign-in.
    // Without a consent the left side is undefined, which never equals the null or text on the
    // right.
    const isProved =
      consent?.query.get('redirect_uri') === form.get('redirect_uri') &&
      consent?.query.get('code_challenge') ===
        createHash('sha256')
          .update(form.get('code_verifier') ?? '')
          .digest('base64url');
    const grant = kind === 'refresh_token' ? this.#refreshTokens.get(form.get('refresh_token') ?? '') : consent?.grant;
    if (!grant || (kind !== 'refresh_token' && !isProved)) return { status: 400, body: { error: 'invalid_grant' } };
    const access_token = randomUUID();
    this.#accessTokens.set(access_token, grant);
    const answer = { access_token, expires_in: 3_599, scope: grant.scopes.join(' '), token_type: 'Bearer' };
    // A refresh gives no new refresh token; the old one stays valid.
    if (kind === 'refresh_token') return { body: answer };
    const refresh_token = randomUUID();
    this.#refreshTokens.set(refresh_token, grant);
    return { body: { ...answer, refresh_token } };
  }
}

/**
 * The third part of the path is skipped: `messages/m3/attachments/long` gives the part "long".
 */
function mail([kind, id, , part]: string[], query: URLSearchParams): Answer {
  if (part !== undefined) return { body: { data: Buffer.from(attachments[part] ?? '').toString('base64url') } };
  if (kind === 'threads') {
    const found = messages.filter(({ threadId }) => threadId === id);
    return found.length > 0 ? { body: { id, messages: found } } : refusal(404, 'notFound');
  }
  if (id === undefined) {
    // The page token is an offset. With `maxResults` 2 and no search, the first page holds m1 and
    // m2 and names "2" as the next; the second holds m3 and names none, as 4 is not below 3.
    const first = Number(query.get('pageToken') ?? 0);
    const last = first + Number(query.get('maxResults'));
    const hits = messages.filter(({ snippet }) => snippet.includes(query.get('q') ?? '')).slice(first, last);
    return {
      body: {
        ...(hits.length > 0 && { messages: hits.map(({ id, threadId }) => ({ id, threadId })) }),
        ...(last < messages.length && { nextPageToken: String(last) }),
      },
    };
  }
  const found = messages.find((message) => message.id === id);
  if (!found) return refusal(404, 'notFound');
  if (query.get('format') !== 'raw') return { body: found };
  return { body: { id, raw: Buffer.from(`Subject: ${found.snippet}\r\n\r\nAs it was sent.`).toString('base64url') } };
}

function calendar([place, id]: string[], query: URLSearchParams): Answer {
  if (place === 'users') return { body: { items: [{ id: 'ana@north.example', summary: 'Ana', primary: true }] } };
  if (id !== 'primary') return refusal(404, 'notFound');
  // The range includes `timeMin` and excludes `timeMax`. Both must be given: a missing one becomes
  // NaN, and no event compares true with that.
  const [from, to] = ['timeMin', 'timeMax'].map((name) => Date.parse(query.get(name) ?? '')) as [number, number];
  const items = events.filter(({ start }) => {
    const time = Date.parse(start.dateTime ?? '');
    return time >= from && time < to;
  });
  return { body: { timeZone: 'Europe/Berlin', items } };
}

function drive([id, act]: string[], query: URLSearchParams): Answer {
  // A shared file is hidden, and so not found, unless the request says it supports all drives or
  // is an export. A listing must also ask for the items of all drives.
  const seesShared = query.get('supportsAllDrives') === 'true' || act === 'export';
  const visible = files.filter(({ isShared }) => !isShared || seesShared);
  const described = ({ content: _, isShared: __, ...file }: (typeof files)[number]) => file;
  if (id === undefined) {
    const seesAll = seesShared && query.get('includeItemsFromAllDrives') === 'true';
    return { body: { files: visible.filter(({ isShared }) => !isShared || seesAll).map(described) } };
  }
  const found = visible.find((file) => file.id === id);
  if (!found) return refusal(404, 'notFound');
  // Content is text and goes out as it is; a description goes out as JSON.
  return { body: act === 'export' || query.get('alt') === 'media' ? found.content : described(found) };
}
