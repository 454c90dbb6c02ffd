import { ask, type Bridge } from '../../shared/bridge.js';
import type { Data } from '../../shared/operations.js';
import { pagesOf } from '../../shared/read-pages.js';
import { sideBySide } from '../../shared/side-by-side.js';

export type Account = Data<'connections.list'>['connections'][number];
export type Integration = Data<'plugins.list'>['plugins'][number];
export type AccountAccess = Data<'connections.access.status'>;

/** Every account, and what says whether it can be used. They are read together, so that they fit. */
export interface SavedAccounts {
  accounts: readonly Account[];
  integrations: readonly Integration[];
  /** By account; nothing where it could not be read. */
  access: Readonly<Record<string, AccountAccess | undefined>>;
}

export async function readSavedAccounts(api: Bridge, signal: AbortSignal): Promise<SavedAccounts> {
  const accounts: Account[] = [];
  for await (const page of pagesOf(api, 'connections.list', {}, { signal })) accounts.push(...page.connections);
  const { plugins } = await ask(api, 'plugins.list', {});
  const access = await sideBySide(accounts, async ({ id }) => {
    signal.throwIfAborted();
    const answer = await api.invoke('connections.access.status', { id });
    return [id, answer.ok ? answer.data : undefined] as const;
  });
  return { accounts, integrations: plugins, access: Object.fromEntries(access) };
}
