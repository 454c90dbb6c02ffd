import type { ConnectorDraftSchema } from '../../../contracts/connections/drafts.js';
import type { Bridge } from '../../shared/bridge.js';
import type { Account } from '../../shared/read-accounts.js';
import { pagesOf } from '../../shared/read-pages.js';
import { readDrafts } from '../shared/read-drafts.js';

/** An account with the connector of the user's own that it belongs to. */
export interface CreatedAccount {
  account: Account;
  draft: ConnectorDraftSchema;
}

/** Nothing when either of the two is gone. */
export async function readCreatedAccount(
  api: Bridge,
  connectionId: string,
  signal: AbortSignal,
): Promise<CreatedAccount | undefined> {
  const drafts = await readDrafts(api, signal);
  for await (const { connections } of pagesOf(api, 'connections.list', {}, { signal })) {
    const account = connections.find(({ id }) => id === connectionId);
    const draft = drafts.find(({ definition }) => definition.id === account?.connectorId);
    if (account) return draft && { account, draft };
  }
  return undefined;
}
