import { ask, type Bridge, otherwise } from '../../shared/bridge.js';
import { isBusy } from '../../shared/chat-store.js';
import { t } from '../../shared/language/translate.js';
import { pagesOf } from '../../shared/read-pages.js';
import { useStore } from '../../shared/store.js';
import { useReading } from '../../shared/use-reading.js';
import { useRefreshOn } from '../../shared/use-refresh-on.js';
import type { ChatStore } from '../store/chat-store.js';
import { choosable, type TaskAccount } from './task-accounts.js';

/** The accounts that an agent could use now. A conversation without a choice gets that of its last run. */
export function useTaskAccounts(api: Bridge, store: ChatStore, agentId: string, everyMs: number) {
  const chat = store.chat(agentId);
  // Another conversation has another choice, and much can have happened during a turn.
  const moment = useStore(chat, (state) => `${state.contextVersion} ${isBusy(state)}`);
  const { data, error, refresh } = useReading(
    agentId,
    (signal) => readAccounts(api, store, agentId, signal).catch(otherwise(t('Accounts unavailable'))),
    everyMs,
  );
  useRefreshOn(moment, refresh);
  return { rows: data, error };
}

async function readAccounts(api: Bridge, store: ChatStore, agentId: string, signal: AbortSignal) {
  const chat = store.chat(agentId);
  const { contextVersion, connectionIds, historyStatus } = chat.state;
  const { allowedConnectionIds } = await ask(api, 'agents.state', { agentId });
  const isKnown = connectionIds || historyStatus === 'loaded';
  const { connectionIds: chosen = [] } = isKnown ? { connectionIds } : await ask(api, 'sessions.read', { agentId });
  const rows: TaskAccount[] = [];
  if (allowedConnectionIds.length + chosen.length > 0) {
    for await (const page of pagesOf(api, 'connections.list', {}, { signal })) {
      rows.push(
        ...(await Promise.all(page.connections.map((account) => withAccess(api, account, allowedConnectionIds)))),
      );
    }
  }
  const isSame = chat.state.contextVersion === contextVersion && !signal.aborted;
  if (isSame && !chat.state.connectionIds) store.setConnectionIds(agentId, choosable(chosen, rows));
  return rows;
}

type Account = Omit<TaskAccount, 'connectorEnabled' | 'available'>;

async function withAccess(api: Bridge, account: Account, allowed: readonly string[]): Promise<TaskAccount> {
  const { id, connectorId, label, accountEmail } = account;
  const connectorEnabled = allowed.includes(id);
  const available = connectorEnabled && (await ask(api, 'connections.access.status', { id })).active;
  return { id, connectorId, label, ...(accountEmail && { accountEmail }), connectorEnabled, available };
}
