import type { ConnectorDraftSchema } from '../../../contracts/connections/drafts.js';
import type { Bridge } from '../../shared/bridge.js';
import { pagesOf } from '../../shared/read-pages.js';

/** The connectors of the user's own, reviewed or not. */
export async function readDrafts(api: Bridge, signal?: AbortSignal): Promise<ConnectorDraftSchema[]> {
  const drafts: ConnectorDraftSchema[] = [];
  for await (const page of pagesOf(api, 'connectors.drafts', {}, { signal })) {
    drafts.push(...(page.drafts as unknown as ConnectorDraftSchema[]));
  }
  return drafts;
}
