import { codexAccountId } from '../providers/codex-headers.js';
import { proxiedFetch } from '../providers/provider-fetch.js';
import { timeLimit } from '../time-limit.js';
import { CODEX_CLIENT_ID, type CodexService } from './codex-service.js';
import type { OauthCredential } from './credentials.js';

/** Longer than any healthy answer, and well below the time limit of the lock that a renewal holds. */
const TIME_LIMIT_MS = 20_000;
const USUAL_LIFETIME_S = 3600;

/** Trades a code or a refresh token for a credential. */
export async function requestCodexTokens(
  service: CodexService,
  grant: { grant_type: 'authorization_code' | 'refresh_token' } & Record<string, string>,
  signal?: AbortSignal,
): Promise<OauthCredential> {
  const response = await proxiedFetch(service.tokenUrl, {
    method: 'POST',
    headers: { 'content-type': 'application/x-www-form-urlencoded', accept: 'application/json' },
    body: new URLSearchParams({ ...grant, client_id: CODEX_CLIENT_ID }).toString(),
    signal: timeLimit(TIME_LIMIT_MS, signal),
  });
  if (!response.ok) {
    await response.body?.cancel(); // it may repeat the token
    throw new CodexRefusal(response.status);
  }
  const tokens = (await response.json()) as { access_token?: unknown; refresh_token?: unknown; expires_in?: unknown };
  const access = tokens.access_token;
  const refresh = tokens.refresh_token ?? grant.refresh_token;
  if (typeof access !== 'string' || typeof refresh !== 'string') throw new Error('The sign-in service sent no tokens.');
  const seconds = typeof tokens.expires_in === 'number' ? tokens.expires_in : USUAL_LIFETIME_S;
  const accountId = codexAccountId(access);
  return { type: 'oauth', access, refresh, expires: Date.now() + seconds * 1000, ...(accountId && { accountId }) };
}

/** The sign-in service has answered, and the answer is no. */
export class CodexRefusal extends Error {
  constructor(readonly status: number) {
    super(`The sign-in service answered with HTTP ${status}.`);
  }
}
