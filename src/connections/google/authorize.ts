import { z } from 'zod';
import { withinTime } from '../../kernel/deadline.js';
import { FetchError, fetchWhole } from '../../kernel/fetch.js';
import { sha256 } from '../../kernel/json.js';
import type { Accounts } from '../accounts/accounts.js';
import type { ConnectionCredentialSchema, ConnectionCredentials } from '../accounts/connection-credentials.js';
import { personAddress } from './addresses.js';
import { askForConsent } from './browser-consent.js';
import type { GoogleClient } from './client-file.js';
import { googleConnector } from './connector.js';
import { NoBrowser, SignInEnd } from './sign-in-end.js';
import { firstTokens } from './token-server.js';

const PATIENCE_MS = 10 * 60_000;
const LIMITS = { timeoutMs: 30_000, maxBytes: 2 ** 16 };

const PersonSchema = z.object({
  sub: z.string().min(1),
  email: z.email().max(320).optional().catch(undefined),
});

export interface AuthorizationGround {
  readonly accounts: Accounts;
  readonly credentials: ConnectionCredentials;
  /** Shows a web page to the user. */
  readonly openWebPage: (address: string) => Promise<void>;
}

export interface AuthorizationRequest {
  readonly connectionId: string;
  readonly client: GoogleClient;
  readonly scopes: readonly string[];
  readonly signal: AbortSignal;
  /** The browser shows the page. */
  readonly onOpened: () => Promise<void>;
  /** The user has agreed. */
  readonly onAgreed: () => Promise<void>;
}

/** Tells persons apart without saying who they are. An address can pass to somebody else; this cannot. */
export const identityOf = ({ subject }: Pick<ConnectionCredentialSchema, 'subject'>): string =>
  sha256(`${googleConnector.id}:${subject}`);

/** Has the user sign in at Google. Whatever they have allowed there, the account itself has nothing of it yet. */
export async function authorize(
  { accounts, credentials, openWebPage }: AuthorizationGround,
  { connectionId, client, scopes, signal, onOpened, onAgreed }: AuthorizationRequest,
): Promise<ConnectionCredentialSchema> {
  const { accountEmail: loginHint } = accounts.get(connectionId);
  const open = async (address: string) => {
    await openWebPage(address).catch(() => {
      console.error('No browser could be opened for the sign-in at Google.'); // the reason would quote the address
      throw new NoBrowser();
    });
    await onOpened();
  };
  const consent = await withinTime({ signal, timeoutMs: PATIENCE_MS }, (ending) =>
    askForConsent({ client, scopes, loginHint, open, signal: ending }),
  );
  await onAgreed();

  const tokens = await firstTokens(client, consent, signal);
  const granted = tokens.scopes ?? [...scopes];
  if (!scopes.some((scope) => granted.includes(scope))) throw new SignInEnd('failed', 'denied');
  const { sub: subject, email: accountEmail } = await identify(tokens.accessToken, signal);
  const { sessionIdentity } = accounts.get(connectionId);
  if (sessionIdentity && sessionIdentity !== identityOf({ subject }))
    throw new SignInEnd('failed', 'identity-mismatch');

  const known = await credentials.get(connectionId).catch(() => null); // one that cannot be read is replaced
  const isSame = known?.subject === subject && known.clientId === client.id;
  const refreshToken = tokens.refreshToken ?? (isSame ? known.refreshToken : undefined);
  if (refreshToken === undefined) throw new SignInEnd('failed', 'refresh-token-missing');
  const { accessToken, expiresAt } = tokens;
  return {
    clientId: client.id,
    accessToken,
    refreshToken,
    expiresAt,
    scopes: granted,
    subject,
    ...(accountEmail !== undefined && { accountEmail }),
  };
}

async function identify(accessToken: string, signal: AbortSignal): Promise<z.output<typeof PersonSchema>> {
  const headers = { authorization: `Bearer ${accessToken}` };
  const { status, body } = await fetchWhole(personAddress(), { ...LIMITS, headers, signal });
  if (status !== 200) throw new FetchError('unreachable', `Google does not say who has signed in (${status}).`);
  return PersonSchema.parse(JSON.parse(String(body)));
}
