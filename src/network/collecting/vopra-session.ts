import type { VopraAdapter } from '../../connections/service.js';
import { CollectionError } from './collection-error.js';

type Status = Awaited<ReturnType<VopraAdapter['status']>>;
/** Who was signed in when a collection began. */
export type SignedIn = Extract<Status, { rootUrl: string }>;

const isSignedIn = (session: Status): session is SignedIn => session.state === 'signed-in';

/** Who is signed in at a service that can be reached. */
export async function signedInSession(vopra: VopraAdapter, signal: AbortSignal): Promise<SignedIn> {
  const session = await vopra.status(signal);
  if (isSignedIn(session) && session.rootReachable) return session;
  throw new CollectionError('Sign in to a reachable VOPRA root before collecting.');
}

/** What was collected belongs to one account: nobody else may have signed in meanwhile. */
export async function requireSameSession(
  vopra: VopraAdapter,
  { rootUrl, account }: SignedIn,
  signal: AbortSignal,
): Promise<void> {
  const now = await vopra.status(signal);
  if (isSignedIn(now) && now.rootUrl === rootUrl && now.account === account) return;
  throw new CollectionError('VOPRA session changed during collection; snapshot was not published.');
}
