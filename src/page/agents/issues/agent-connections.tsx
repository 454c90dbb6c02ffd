import { useEffect } from 'react';
import type { AgentRecordSchema } from '../../../contracts/agents/agent.js';
import type { Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { Notice } from '../../shared/kit/notice.js';
import { t } from '../../shared/language/translate.js';
import { usePart } from '../../shared/parts.js';
import { type Account, readAccounts } from '../../shared/read-accounts.js';
import { useScreenNavigation } from '../../shared/screen-navigation.js';
import { useReading } from '../../shared/use-reading.js';

interface Props {
  api: Bridge;
  agent: AgentRecordSchema;
  initiallyOpen?: boolean;
}

/** The accounts that the agent has, with what all agents may do with each. */
export function AgentConnections({ api, agent, initiallyOpen = false }: Props) {
  const { data = [], error, refresh } = useReading('connections', (signal) => readAccounts(api, signal));
  const accounts = data.filter(({ id, connectorId }) =>
    agent.resourceSelection
      ? agent.resourceSelection.connections.some(({ connectionId }) => connectionId === id)
      : agent.enabledConnectors.includes(connectorId),
  );
  return (
    <div ref={initiallyOpen ? toMiddle : undefined}>
      <Disclosure title={`${t('Connected accounts')} (${accounts.length})`} open={initiallyOpen}>
        <Accounts api={api} accounts={accounts} error={error} onShow={refresh} />
      </Disclosure>
    </div>
  );
}

interface AccountsProps {
  api: Bridge;
  accounts: readonly Account[];
  error: string;
  onShow: () => unknown;
}

function Accounts({ api, accounts, error, onShow }: AccountsProps) {
  const navigation = useScreenNavigation();
  const Access = usePart('ApplicationConnectionAccess');
  useEffect(() => void onShow(), [onShow]);
  return (
    <div className="grid gap-4">
      <p className="text-xs text-pretty text-ink-3">
        {t(
          'Account approval is shared. This Agent can use only the accounts and capabilities selected in Enabled resources.',
        )}
      </p>
      {error && <Notice tone="bad">{error}</Notice>}
      {accounts.map(({ id, label }) => (
        <section key={id} aria-label={label} className="grid gap-2 border-t border-line pt-3">
          <h3 className="font-medium wrap-anywhere">{label}</h3>
          {Access && <Access api={api} id={id} />}
          {navigation && (
            <Button className="-ml-2 justify-self-start" onClick={() => navigation.openAccount(id)}>
              {t('Manage connection')}
            </Button>
          )}
        </section>
      ))}
      {accounts.length === 0 && !error && (
        <p>{t('Select a connection in Enabled resources, or add one in Resources → Connections.')}</p>
      )}
    </div>
  );
}

const toMiddle = (element: HTMLElement | null): void => element?.scrollIntoView({ block: 'center' });
