import { z } from 'zod';
import { readJson } from '../../contracts/json.js';
import { CodedError } from '../../kernel/errors.js';
import { fetchWhole } from '../../kernel/fetch.js';
import type { GoogleClient } from './client-file.js';

const LIMITS = { timeoutMs: 30_000, maxBytes: 2 ** 17 };

const TokensSchema = z.object({
  access_token: z.string().min(1),
  expires_in: z.number().min(0),
  refresh_token: z.string().min(1).optional(),
  scope: z.string().optional(),
});

export interface Tokens {
  readonly accessToken: string;
  readonly expiresAt: number;
  /** Given once for each sign-in. */
  readonly refreshToken: string | undefined;
  /** What the user has allowed in the end. */
  readonly scopes: string[] | undefined;
}

/** `withdrawn`: the sign-in has ended. Any other failure says nothing of it. */
export class TokenError extends CodedError<'withdrawn' | 'failed'> {}

const ask = async (
  client: GoogleClient,
  grant: Readonly<Record<string, string>>,
  signal: AbortSignal | undefined,
): Promise<Tokens> => {
  const { status, body } = await fetchWhole(client.tokenUri, {
    ...LIMITS,
    signal,
    method: 'POST',
    headers: { 'content-type': 'application/x-www-form-urlencoded' },
    body: String(new URLSearchParams({ client_id: client.id, client_secret: client.secret, ...grant })),
  });
  const answer = readJson(String(body));
  if (status !== 200) {
    const isWithdrawn = z.object({ error: z.literal('invalid_grant') }).safeParse(answer).success;
    throw new TokenError(isWithdrawn ? 'withdrawn' : 'failed', `Google gives no token (${status}).`);
  }
  const tokens = TokensSchema.safeParse(answer);
  if (!tokens.success) throw new TokenError('failed', 'Google gives no token that can be used.');
  const { access_token, expires_in, refresh_token, scope } = tokens.data;
  return {
    accessToken: access_token,
    expiresAt: Date.now() + Math.floor(expires_in * 1_000),
    refreshToken: refresh_token,
    scopes: scope?.split(' ').filter(Boolean),
  };
};

/** What the browser has brought back, and what proves that it was asked from here. */
export interface Consent {
  readonly code: string;
  readonly verifier: string;
  readonly redirectUri: string;
}

export const firstTokens = (client: GoogleClient, { code, verifier, redirectUri }: Consent, signal?: AbortSignal) =>
  ask(client, { grant_type: 'authorization_code', code, code_verifier: verifier, redirect_uri: redirectUri }, signal);

export const renewedTokens = (client: GoogleClient, refreshToken: string, signal?: AbortSignal) =>
  ask(client, { grant_type: 'refresh_token', refresh_token: refreshToken }, signal);
