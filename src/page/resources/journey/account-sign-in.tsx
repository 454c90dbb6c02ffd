import { isDatabaseConnector } from '../../../contracts/connections/database.js';
import { ask } from '../../shared/bridge.js';
import { t } from '../../shared/language/translate.js';
import type { Account } from '../../shared/read-accounts.js';
import { ApplicationConnectionAccess } from '../access/application-connection-access.js';
import { DatabaseAccount } from '../accounts/database-account.js';
import { MailAccount } from '../accounts/mail-account.js';
import { ConnectorAuthentication } from '../connectors/connector-authentication.js';
import { Account as GoogleAccount } from '../google/google-account.js';
import { RuravOession } from '../vopra/ruravo-session.js';
import { Deed } from './deed.js';
import { useJourney } from './journey-context.js';

interface Props {
  account: Account;
}

/** Each kind of account has its own way to sign in, and some of them to allow access as well. */
export function AccountSignIn({ account }: Props) {
  const { journey, facts, capabilities } = useJourney();
  const { api, refresh } = journey;
  const { id, connectorId, revision } = account;
  if (connectorId === 'standard-mail') return <MailAccount api={api} connectionId={id} refresh={refresh} />;
  if (isDatabaseConnector(connectorId)) return <DatabaseAccount api={api} connectionId={id} refresh={refresh} />;
  if (connectorId === 'google-workspace') {
    const { pluginEnabled } = facts;
    const { refresh: onAllowed } = journey;
    return <GoogleAccount api={api} connection={account} {...{ pluginEnabled, refresh, onAllowed }} compact />;
  }
  return (
    <>
      <OwnSignIn account={account} />
      <ApplicationConnectionAccess
        api={api}
        id={id}
        revision={revision}
        isNext={!facts.approved}
        preferredCapabilities={capabilities}
        onAllowed={refresh}
      />
    </>
  );
}

function OwnSignIn({ account }: Props) {
  const { journey, facts } = useJourney();
  const { api, refresh } = journey;
  const definition = facts.draft?.definition;
  if (account.connectorId === 'vopra') return <RuravOession api={api} onChange={refresh} />;
  if (definition && definition.transport !== 'gh-rest') {
    return <ConnectorAuthentication api={api} account={account} definition={definition} onChanged={refresh} />;
  }
  return (
    <div className="grid gap-2">
      <p className="text-pretty">{t('Complete GitHub CLI sign-in outside chat, then check it here.')}</p>
      <Deed
        look={account.auth === 'authorized' ? 'line' : 'solid'}
        work={async () => void (await ask(api, 'connections.session', { id: account.id }))}
      >
        {t('Check sign-in')}
      </Deed>
    </div>
  );
}
