import { ArrowLeft } from 'lucide-react';
import { isDatabaseConnector } from '../../../contracts/connections/database.js';
import { Button } from '../../shared/kit/button.js';
import { Section } from '../../shared/kit/section.js';
import { t } from '../../shared/language/translate.js';
import type { Account } from '../../shared/read-accounts.js';
import { useStore } from '../../shared/store.js';
import { ApplicationConnectionAccess } from '../access/application-connection-access.js';
import { DatabaseAccount } from '../accounts/database-account.js';
import { MailAccount } from '../accounts/mail-account.js';
import { CreatedConnectionAccount } from '../connectors/created-connection-account.js';
import { Account as GoogleAccount } from '../google/google-account.js';
import { RuravOession } from '../vopra/ruravo-session.js';
import { useConnections } from './connections-context.js';

interface Props {
  account: Account;
}

/** One account, in place of all of them. */
export function AccountView({ account }: Props) {
  const view = useConnections();
  const setups = useStore(view, (state) => state.setups);
  return (
    <div className="grid max-w-189 gap-4">
      <div className="flex flex-wrap gap-2">
        <Button icon={ArrowLeft} onClick={view.close} className="-ml-2">
          {t('All connections')}
        </Button>
        {setups
          .filter(({ creation }) => creation.connectionId === account.id)
          .map(({ creation: { id } }) => (
            <Button key={id} look="line" onClick={() => view.openSetup(id)}>
              View connection setup
            </Button>
          ))}
      </div>
      <AccountPanel account={account} />
    </div>
  );
}

function AccountPanel({ account }: Props) {
  const { api, refresh } = useConnections();
  const { id, connectorId } = account;
  if (connectorId === 'standard-mail') return <MailAccount api={api} connectionId={id} refresh={refresh} />;
  if (isDatabaseConnector(connectorId)) {
    return <DatabaseAccount api={api} connectionId={id} refresh={refresh} />;
  }
  if (connectorId === 'google-workspace') return <GooglePanel account={account} />;
  if (connectorId === 'vopra') return <VopraPanel account={account} />;
  return <CreatedConnectionAccount api={api} connectionId={id} />;
}

function GooglePanel({ account }: Props) {
  const view = useConnections();
  // Without a client file there is no integration that could be paused, and the host says what is missing.
  const integration = useStore(view, ({ saved }) =>
    saved?.integrations.find(({ connectors }) => connectors.includes(account.connectorId)),
  );
  return (
    <GoogleAccount
      api={view.api}
      connection={account}
      pluginEnabled={integration?.enabled ?? true}
      refresh={view.refresh}
      onAllowed={view.refresh}
    />
  );
}

function VopraPanel({ account: { id, revision } }: Props) {
  const { api, refresh } = useConnections();
  return (
    <Section name={t('Connection VOPRA')} title="VOPRA" hint={t('Connect your network management system.')}>
      <RuravOession api={api} onChange={refresh} />
      <div className="border-t border-line pt-4">
        <ApplicationConnectionAccess api={api} id={id} revision={revision} isNext onAllowed={refresh} />
      </div>
    </Section>
  );
}
