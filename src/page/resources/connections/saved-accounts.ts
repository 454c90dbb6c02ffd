import { ask, type Bridge } from '../../shared/bridge.js';
import type { Data } from '../../shared/operations.js';
import { type Account, readAccounts } from '../../shared/read-accounts.js';
import { sideBySide } from '../../shared/side-by-side.js';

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
  const accounts = await readAccounts(api, signal);
  const { plugins } = await ask(api, 'plugins.list', {});
  const access = await sideBySide(accounts, async ({ id }) => {
    signal.throwIfAborted();
    const answer = await api.invoke('connections.access.status', { id });
    return [id, answer.ok ? answer.data : undefined] as const;
  });
  return { accounts, integrations: plugins, access: Object.fromEntries(access) };
}
