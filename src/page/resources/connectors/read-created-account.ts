import type { ConnectorDraftSchema } from '../../../contracts/connections/drafts.js';
import type { Bridge } from '../../shared/bridge.js';
import type { Data } from '../../shared/operations.js';
import { pagesOf } from '../../shared/read-pages.js';

/** An account with the connector of the user's own that it belongs to. */
export interface CreatedAccount {
  account: Data<'connections.list'>['connections'][number];
  draft: ConnectorDraftSchema;
}

/** Nothing when either of the two is gone. */
export async function readCreatedAccount(
  api: Bridge,
  connectionId: string,
  signal: AbortSignal,
): Promise<CreatedAccount | undefined> {
  const drafts: ConnectorDraftSchema[] = [];
  for await (const page of pagesOf(api, 'connectors.drafts', {}, { signal })) {
    drafts.push(...(page.drafts as unknown as ConnectorDraftSchema[]));
  }
  for await (const { connections } of pagesOf(api, 'connections.list', {}, { signal })) {
    const account = connections.find(({ id }) => id === connectionId);
    const draft = drafts.find(({ definition }) => definition.id === account?.connectorId);
    if (account) return draft && { account, draft };
  }
  return undefined;
}
