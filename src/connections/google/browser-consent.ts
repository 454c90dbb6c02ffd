import { createHash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { GoogleClient } from './client-file.js';
import { SignInEnd } from './sign-in-end.js';
import type { Consent } from './token-server.js';

const DONE = 'You can close this page and go back to the application.';
const REFUSED = 'The sign-in was refused. You can close this page.';
const STRANGE = 'This is not the sign-in that was started here.';

export interface ConsentRequest {
  readonly client: GoogleClient;
  readonly scopes: readonly string[];
  /** The address of the person, when it is known. */
  readonly loginHint: string | undefined;
  /** Shows the page of the address to the user. */
  readonly open: (address: string) => Promise<void>;
  readonly signal: AbortSignal;
}

/** Asks the user in their browser, and listens on this computer alone until it comes back. */
export async function askForConsent({ client, scopes, loginHint, open, signal }: ConsentRequest): Promise<Consent> {
  const [state, verifier] = [randomBytes(32).toString('base64url'), randomBytes(32).toString('base64url')];
  const callback = await listenForCallback(state, signal);
  try {
    const url = new URL(client.authUri);
    const query = {
      client_id: client.id,
      redirect_uri: callback.address,
      response_type: 'code',
      scope: ['openid', 'email', ...scopes].join(' '),
      state,
      code_challenge: createHash('sha256').update(verifier).digest('base64url'),
      code_challenge_method: 'S256',
      access_type: 'offline',
      prompt: 'consent select_account',
      ...(loginHint !== undefined && { login_hint: loginHint }),
    };
    for (const [name, value] of Object.entries(query)) url.searchParams.set(name, value);
    await open(url.href);
    const answer = await callback.answer;
    const code = answer.get('code');
    if (code) return { code, verifier, redirectUri: callback.address };
    throw new SignInEnd('failed', answer.get('error') === 'access_denied' ? 'denied' : 'authorization-failed');
  } finally {
    callback.close();
  }
}

/** Only a request that knows the state is an answer. Whatever else the browser asks for changes nothing. */
async function listenForCallback(state: string, signal: AbortSignal) {
  signal.throwIfAborted();
  const server = createServer();
  const answer = new Promise<URLSearchParams>((resolve, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason), { once: true });
    server.on('request', ({ url = '' }, response) => {
      const query = new URLSearchParams(url.replace(/^[^?]*/, ''));
      if (query.get('state') !== state) return say(response, 400, STRANGE);
      response.on('close', () => resolve(query)); // the listener ends with the answer, and would cut this page short
      say(response, 200, query.has('code') ? DONE : REFUSED);
    });
  });
  answer.catch(() => {}); // nobody waits for it yet while the browser opens
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  return {
    answer,
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close() {
      server.close();
      server.closeAllConnections(); // browsers open some in advance
    },
  };
}

function say(response: ServerResponse, status: number, text: string): void {
  response.writeHead(status, { 'content-type': 'text/html; charset=utf-8', connection: 'close' });
  response.end(`<!doctype html><meta charset="utf-8"><title>${text}</title><p>${text}</p>`);
}
