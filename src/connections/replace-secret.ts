import type { ConnectionSchema } from '../contracts/connections/account.js';
import { ConnectionError } from './errors.js';
import type { TransportGround } from './transports.js';

/** Signs the account out and keeps its new secret, which is nothing for an account that others have changed meanwhile. */
export async function replaceSecret(
  { accounts, secrets }: Pick<TransportGround, 'accounts' | 'secrets'>,
  id: string,
  revision: number,
  secret: string,
): Promise<ConnectionSchema> {
  const signedOut = await accounts.authorization(id, revision, null);
  await secrets.put(id, secret);
  const isUnchanged = accounts.list().some((account) => account.id === id && account.revision === signedOut.revision);
  if (isUnchanged) return signedOut;
  await secrets.remove(id);
  throw new ConnectionError('conflict');
}
