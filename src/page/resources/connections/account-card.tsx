import { ChevronRight, Database, type LucideIcon, Mail, Network, Plug } from 'lucide-react';
import type { ReactNode } from 'react';
import { isDatabaseConnector } from '../../../contracts/connections/database.js';
import { Button } from '../../shared/kit/button.js';
import { t } from '../../shared/language/translate.js';
import type { Account } from '../../shared/read-accounts.js';
import { useStore } from '../../shared/store.js';
import { GoogleAccountCard } from '../google/google-account-card.js';
import { googleAccountUnselected } from '../google/google-account-unselected.js';
import { AccountRow } from '../shared/account-row.js';
import { AccountDetails } from './account-details.js';
import { googleTitle, isSwitchedOn, statusOf } from './account-status.js';
import { useConnections } from './connections-context.js';
import { RemoveConnection } from './remove-connection.js';
import type { SavedAccounts } from './saved-accounts.js';
import { StatusBadge } from './status-badge.js';

/** One saved account, in any list of the page. */
export const renderAccount = (account: Account) => <AccountCard account={account} />;

function AccountCard({ account }: { account: Account }) {
  const saved = useStore(useConnections(), (state) => state.saved);
  if (!saved) return null;
  return account.connectorId === 'google-workspace' ? (
    <GoogleCard account={account} saved={saved} />
  ) : (
    <SavedConnection account={account} saved={saved} />
  );
}

interface Props {
  account: Account;
  saved: SavedAccounts;
}

function SavedConnection({ account, saved }: Props) {
  const { connectorId, label, auth } = account;
  const isVopra = connectorId === 'vopra';
  return (
    <AccountRow
      name={`Saved connection ${label}`}
      icon={iconOf(connectorId)}
      title={label}
      status={<StatusBadge status={statusOf(saved, account)} />}
      actions={
        <>
          {!isVopra && <Remove account={account} />}
          <Open account={account}>
            {isVopra ? t('Manage VOPRA') : auth === 'authorized' ? t('Manage') : t('Connect')}
          </Open>
        </>
      }
    >
      <AccountDetails account={account} />
    </AccountRow>
  );
}

function GoogleCard({ account, saved }: Props) {
  const { id, connectorId, label, accountEmail, enabled, auth } = account;
  const accounts = saved.accounts.filter((other) => other.connectorId === connectorId);
  const isSignedIn = auth === 'authorized';
  return (
    <GoogleAccountCard
      title={googleTitle(account, accounts)}
      label={label}
      email={accountEmail}
      signedIn={isSignedIn}
      paused={!enabled || !isSwitchedOn(saved.integrations, connectorId)}
      hasClient={saved.integrations.some(({ connectors }) => connectors.includes(connectorId))}
      access={saved.access[id]}
      actions={
        <>
          <Remove account={account} />
          <Open account={account}>
            {isSignedIn ? t('Manage account') : googleAccountUnselected(account) ? t('Continue setup') : t('Reconnect')}
          </Open>
        </>
      }
    />
  );
}

function Remove({ account: { id } }: { account: Account }) {
  const view = useConnections();
  return <RemoveConnection api={view.api} target={{ kind: 'connection', id }} onRemoved={() => view.removed(id)} />;
}

function Open({ account: { id }, children }: { account: Account; children: ReactNode }) {
  const view = useConnections();
  return (
    <Button look="line" data-account={id} onClick={() => view.open(id)}>
      {children}
      <ChevronRight aria-hidden className="-mr-1 size-4" strokeWidth={1.75} />
    </Button>
  );
}

function iconOf(connectorId: string): LucideIcon {
  if (connectorId === 'standard-mail') return Mail;
  if (connectorId === 'vopra') return Network;
  return isDatabaseConnector(connectorId) ? Database : Plug;
}
