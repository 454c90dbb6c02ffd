/*
 * Obtains a Codex credential in one of two ways: through a browser that returns to a local
 * address, or with a code typed on any device. Both ways end with an authorization code and its
 * verifier, which `requestCodexTokens` trades for tokens. The credential goes back to the caller
 * and is not stored here. Questions and notices pass through the dialog, whose signal cancels the
 * waiting in either flow.
 */
import { createHash, randomBytes } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { CODEX_ORIGINATOR } from '../providers/codex-headers.js';
import { proxiedFetch } from '../providers/provider-fetch.js';
import { type Callback, listenForCallback, readCallback } from './browser-callback.js';
import { CODEX_CLIENT_ID, CODEX_SCOPE, type CodexService } from './codex-service.js';
import { requestCodexTokens } from './codex-tokens.js';
import type { OauthCredential } from './credentials.js';
import type { SignInDialog } from './sign-in.js';

/**
 * Checked before each pause, so the last request can start up to one interval after these 900,000
 * ms.
 */
const DEVICE_CODE_LIFETIME_MS = 15 * 60_000;

export async function signInToCodex(service: CodexService, dialog: SignInDialog): Promise<OauthCredential> {
  const method = await dialog.prompt({
    type: 'choice',
    message: 'How do you want to sign in?',
    options: [
      { id: 'browser', label: 'In a browser on this computer' },
      { id: 'device_code', label: 'With a code, on any device' },
    ],
    signal: dialog.signal,
  });
  // The user may have cancelled while the question was open; stopping here avoids starting a
  // listener or requesting a code for nothing.
  dialog.signal.throwIfAborted();
  if (method === 'browser') return signInByBrowser(service, dialog);
  if (method === 'device_code') return signInByDeviceCode(service, dialog);
  throw new Error(`There is no sign-in method "${method}".`);
}

async function signInByBrowser(service: CodexService, dialog: SignInDialog): Promise<OauthCredential> {
  // Ties the callback to this attempt: an answer with another `state` is not accepted.
  const state = randomBytes(32).toString('base64url');
  // 64 bytes become 86 characters, within the 43 to 128 that PKCE allows. The login address
  // carries just the hash; the verifier itself goes out with the token request.
  const verifier = randomBytes(64).toString('base64url');
  const url = new URL(service.authorizeUrl);
  url.search = new URLSearchParams({
    response_type: 'code',
    client_id: CODEX_CLIENT_ID,
    redirect_uri: service.callbackUrl,
    scope: CODEX_SCOPE,
    code_challenge: createHash('sha256').update(verifier).digest('base64url'),
    code_challenge_method: 'S256',
    state,
    id_token_add_organizations: 'true',
    codex_cli_simplified_flow: 'true',
    originator: CODEX_ORIGINATOR,
  }).toString();

  // Ends whichever of the two ways is still waiting once the other has delivered, without touching
  // the caller's own signal.
  const settled = new AbortController();
  const signal = AbortSignal.any([dialog.signal, settled.signal]);
  try {
    // Started before the address is given out, so that a quick browser finds someone listening.
    const called = listenForCallback(service.callbackUrl, state, signal);
    // If `notify` throws, the race below is never reached, and a rejection of `called` without a
    // handler would by default end the Node process.
    called.catch(() => {}); // whoever still waits for it is told below
    await dialog.notify({ type: 'authorization', url: url.href });
    const { code } = await Promise.race([called, askForCallback(dialog, state, signal)]);
    if (!code) throw new Error('The sign-in was refused.');
    // OAuth wants the same `redirect_uri` here as in the login address.
    const grant = { code, code_verifier: verifier, redirect_uri: service.callbackUrl };
    // The `await` holds back the `finally` block until the tokens have arrived or failed.
    return await requestCodexTokens(service, { grant_type: 'authorization_code', ...grant }, dialog.signal);
  } finally {
    // Runs after success and failure alike, and tells the listener and an open question to stop.
    settled.abort();
  }
}

/** The browser may run on another machine, or its way back may be closed: then the user brings the address. */
async function askForCallback(dialog: SignInDialog, state: string, signal: AbortSignal): Promise<Callback> {
  let message = 'If the browser does not come back by itself, paste the address that it shows at the end.';
  for (;;) {
    // Text that is not a callback with this `state` leads to another question. The loop ends with
    // a usable answer or when the prompt rejects.
    const answer = readCallback(await dialog.prompt({ type: 'manual_code', message, signal }), state);
    if (answer) return answer;
    message = 'That is not the address at which this sign-in ended. Copy the whole address from the browser.';
  }
}

async function signInByDeviceCode(service: CodexService, dialog: SignInDialog): Promise<OauthCredential> {
  const { signal } = dialog;
  const post = (url: string, body: object) =>
    proxiedFetch(url, {
      method: 'POST',
      headers: { 'content-type': 'application/json', accept: 'application/json' },
      body: JSON.stringify(body),
      signal,
    });
  const asked = await post(service.deviceCodeUrl, { client_id: CODEX_CLIENT_ID });
  if (!asked.ok) throw new Error(`The sign-in service gave no code (HTTP ${asked.status}).`);
  const device = (await asked.json()) as { device_auth_id: string; user_code: string; interval?: string | number };
  await dialog.notify({ type: 'device_code', url: service.devicePageUrl, userCode: device.user_code });

  // The interval may be a number, text or absent: "3" waits 3000 ms, while a missing one becomes
  // NaN, fails the comparison and waits 5000 ms.
  const seconds = Number(device.interval);
  const deadline = Date.now() + DEVICE_CODE_LIFETIME_MS;
  while (Date.now() < deadline) {
    await wait(seconds > 0 ? seconds * 1000 : 5000, undefined, { signal });
    const { device_auth_id, user_code } = device;
    const answer = await post(service.deviceTokenUrl, { device_auth_id, user_code });
    if (answer.status === 403 || answer.status === 404) {
      await answer.body?.cancel(); // the user has not typed the code yet
      continue;
    }
    if (!answer.ok) throw new Error(`The sign-in service refused the code (HTTP ${answer.status}).`);
    // The service supplies the verifier itself, since this flow sent no challenge.
    const { authorization_code: code, code_verifier } = (await answer.json()) as Record<string, string>;
    if (!code || !code_verifier) throw new Error('The sign-in service sent an incomplete answer.');
    const grant = { code, code_verifier, redirect_uri: service.deviceRedirectUrl };
    return requestCodexTokens(service, { grant_type: 'authorization_code', ...grant }, signal);
  }
  throw new Error('The code was not used in time.');
}
