import { untilStopped } from '../until-stopped.js';
import type { CodexService } from './codex-service.js';
import { CodexRefusal, requestCodexTokens } from './codex-tokens.js';
import { type OauthCredential, readStoredCredential, renewCredential } from './credentials.js';

/** A token that ends within this time is renewed first, so that no request starts with one that is about to end. */
const RENEW_BEFORE_MS = 5 * 60_000;

const endsSoon = ({ expires = Number.POSITIVE_INFINITY }: OauthCredential) => expires - Date.now() < RENEW_BEFORE_MS;

/** The key or access token that `auth.json` has for a provider. A token that has ended is renewed and written back. */
export async function storedKey(
  provider: string,
  { authPath, codexService }: { authPath: string; codexService: CodexService },
  signal?: AbortSignal,
): Promise<string | undefined> {
  const stored = await readStoredCredential(provider, authPath);
  if (stored?.type !== 'oauth') return stored?.key;
  if (!endsSoon(stored)) return stored.access;
  // Goes on when the caller gives up: by then the refresh token may be used up, and only its answer is worth anything.
  const renewal = renewCredential(provider, authPath, endsSoon, ({ refresh }) =>
    requestCodexTokens(codexService, { grant_type: 'refresh_token', refresh_token: refresh }),
  );
  try {
    return (await (signal ? untilStopped(renewal, signal) : renewal))?.access;
  } catch (error) {
    if (error instanceof CodexRefusal && error.status < 500 && error.status !== 429) {
      throw new Error('The sign-in has ended (401). Sign in again.', { cause: error });
    }
    if ((stored.expires ?? 0) > Date.now()) return stored.access; // still good for this request
    throw error;
  }
}
