import { Plug } from 'lucide-react';
import { ask, type Bridge } from '../../shared/bridge.js';
import { isBusy } from '../../shared/chat-store.js';
import { Button } from '../../shared/kit/button.js';
import { t } from '../../shared/language/translate.js';
import { type Account, readAccounts } from '../../shared/read-accounts.js';
import { useScreenNavigation } from '../../shared/screen-navigation.js';
import { useStore } from '../../shared/store.js';
import { useAct } from '../../shared/use-act.js';
import { useReading } from '../../shared/use-reading.js';
import { useRefreshOn } from '../../shared/use-refresh-on.js';
import { useChats } from '../use-chats.js';

const LOOK_MS = 5_000;

interface Props {
  agentId: string;
}

/** The accounts that the agent has asked the user for, until they can be used. */
export function ConnectRequests({ agentId }: Props) {
  const api = useScreenNavigation()?.api;
  return api && <Requests api={api} agentId={agentId} />;
}

function Requests({ api, agentId }: Props & { api: Bridge }) {
  const isAtWork = useStore(useChats().chat(agentId), isBusy);
  // What cannot be read is told by the accounts below.
  const { data, refresh } = useReading(agentId, (signal) => readRequests(api, agentId, signal), LOOK_MS);
  useRefreshOn(isAtWork, refresh);
  return data?.map((account) => <Request key={account.id} api={api} account={account} onDone={refresh} />);
}

function Request({ api, account, onDone }: { api: Bridge; account: Account; onDone: () => Promise<unknown> }) {
  const navigation = useScreenNavigation();
  const { busy, error, act } = useAct();
  const { id, label, revision: expectedRevision } = account;
  const name = t('Connect {label}', { label });
  const decline = () =>
    act('declining', async () => {
      await ask(api, 'connections.connect.cancel', { id, expectedRevision });
      await onDone();
    });
  return (
    // biome-ignore lint/a11y/useSemanticElements: it is no part of a form
    <div role="group" aria-label={name} className="flex min-h-9 flex-wrap items-center gap-2 ps-2">
      <Plug aria-hidden className="size-4 shrink-0 text-ink-3" strokeWidth={1.75} />
      <p className="min-w-0 flex-1 font-medium wrap-anywhere">{name}</p>
      {error && (
        <p role="alert" className="text-xs text-bad-ink">
          {error}
        </p>
      )}
      <Button look="solid" onClick={() => navigation?.openAccount(id)}>
        {t('Open')}
      </Button>
      <Button busy={busy} onClick={decline}>
        {t('Not now')}
      </Button>
    </div>
  );
}

async function readRequests(api: Bridge, agentId: string, signal: AbortSignal): Promise<Account[]> {
  const asked = (await readAccounts(api, signal)).filter(({ connectRequest }) => connectRequest?.agentId === agentId);
  const states = await Promise.all(
    asked.map(({ id, connectRequest }) =>
      ask(api, 'connections.access.status', { id, capabilities: connectRequest?.capabilities }),
    ),
  );
  return asked.filter((_, index) => !states[index]?.ready);
}
