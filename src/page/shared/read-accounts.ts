import type { Bridge } from './bridge.js';
import type { Data } from './operations.js';
import { pagesOf } from './read-pages.js';

export type Account = Data<'connections.list'>['connections'][number];

/** All accounts that are saved, of whatever service. */
export async function readAccounts(api: Bridge, signal?: AbortSignal): Promise<Account[]> {
  const accounts: Account[] = [];
  for await (const page of pagesOf(api, 'connections.list', {}, { signal })) accounts.push(...page.connections);
  return accounts;
}
