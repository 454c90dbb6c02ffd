import type { ConnectionSchema } from '../contracts/connections/account.js';
import { Refusal } from '../contracts/operation.js';
import { UNLOCK_KEYRING } from './connector-secrets.js';
import { ConnectionError } from './errors.js';
import type { TransportGround } from './transport.js';

/** Signs the account out and keeps its new secret, which is nothing for an account that others have changed meanwhile. */
export async function replaceSecret(
  { accounts, secrets }: Pick<TransportGround, 'accounts' | 'secrets'>,
  id: string,
  revision: number,
  secret: string,
): Promise<ConnectionSchema> {
  // Nobody loses a sign-in for a secret that cannot be kept.
  if (!(await secrets.isAvailable())) {
    throw new Refusal('CONNECTION_READ_FAILED', `credential-storage-unavailable: ${UNLOCK_KEYRING}`);
  }
  const signedOut = await accounts.authorization(id, revision, null);
  await secrets.put(id, secret);
  const isUnchanged = accounts.list().some((account) => account.id === id && account.revision === signedOut.revision);
  if (isUnchanged) return signedOut;
  await secrets.remove(id);
  throw new ConnectionError('conflict');
}
