import { Plus } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '../../shared/kit/button.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { t } from '../../shared/language/translate.js';
import type { Account } from '../../shared/read-accounts.js';
import { useStore } from '../../shared/store.js';
import { DatabaseAccount } from '../accounts/database-account.js';
import { MailAccount } from '../accounts/mail-account.js';
import { AccountList } from './account-list.js';
import type { AccountPlaces } from './account-status.js';
import { useConnections } from './connections-context.js';

/** The services with a panel of their own, each with its accounts and the way to one more. */
export function SystemAccounts({ places }: { places: AccountPlaces | undefined }) {
  const { api, refresh, open } = useConnections();
  return (
    <>
      <Place title={t('Mail accounts')} accounts={places?.mail}>
        <NewAccount>
          <MailAccount api={api} refresh={refresh} onCreated={open} />
        </NewAccount>
      </Place>
      <Place
        title={t('SQL database accounts')}
        hint={t(
          'Each database endpoint or SQLite file has its own settings and access. Add multiple accounts, including multiple accounts for the same server.',
        )}
        accounts={places?.database}
      >
        <NewAccount>
          <DatabaseAccount api={api} refresh={refresh} onCreated={open} />
        </NewAccount>
      </Place>
      <GooglePlace accounts={places?.google} />
      <VopraPlace accounts={places?.vopra} />
    </>
  );
}

/** Set apart from the accounts that are there already. */
const NewAccount = ({ children }: { children: ReactNode }) => <div className="rounded-lg bg-fill p-4">{children}</div>;

interface Props {
  accounts: readonly Account[] | undefined;
}

function GooglePlace({ accounts = [] }: Props) {
  const { add } = useConnections();
  const isOffered = useOffer('google-workspace');
  if (!isOffered && accounts.length === 0) return null;
  return (
    <Place
      title={t('Google Workspace accounts')}
      caption={t('Gmail · Calendar · Drive')}
      hint={t(
        'Each Google account has its own sign-in and allowed services. Choose accounts separately in Agent Settings.',
      )}
      accounts={accounts}
    >
      {accounts.length === 0 && <p>{t('No Google accounts yet. Add an account to get started.')}</p>}
      {isOffered && (
        <AddButton onClick={() => add('google-workspace')}>
          {accounts.length > 0 ? t('Add another Google account') : t('Add Google account')}
        </AddButton>
      )}
    </Place>
  );
}

function VopraPlace({ accounts = [] }: Props) {
  const { add } = useConnections();
  const isOffered = useOffer('vopra');
  if (!isOffered && accounts.length === 0) return null;
  return (
    <Place
      title={t('VOPRA accounts')}
      caption={t('One shared network connection')}
      hint={t('One VOPRA service per workspace.')}
      accounts={accounts}
    >
      {accounts.length === 0 && <AddButton onClick={() => add('vopra')}>{t('Connect')}</AddButton>}
    </Place>
  );
}

/** Whether accounts of a service can be had: it comes from outside the application, which may have no access to it. */
const useOffer = (connectorId: string): boolean =>
  useStore(
    useConnections(),
    ({ saved }) => saved?.integrations.some(({ connectors }) => connectors.includes(connectorId)) ?? false,
  );

function AddButton({ onClick, children }: { onClick: () => void; children: string }) {
  const busy = useStore(useConnections(), (state) => state.busy);
  return (
    <Button look="line" icon={Plus} busy={busy} onClick={onClick} className="justify-self-start">
      {children}
    </Button>
  );
}

interface PlaceProps extends Props {
  title: string;
  caption?: string;
  hint?: string;
  children?: ReactNode;
}

const Place = ({ title, caption, hint, accounts = [], children }: PlaceProps) => (
  <FocusKeeper
    aria-label={title}
    className="grid gap-2 border-t outline-0 border-line pt-4 first:border-t-0 first:pt-0"
  >
    <header>
      <h3 className="font-semibold">
        {title}
        {caption && <span className="ml-2 text-xs font-normal text-ink-3">{caption}</span>}
      </h3>
      {hint && <p className="text-pretty text-ink-2">{hint}</p>}
    </header>
    {accounts.length > 0 && <AccountList accounts={accounts} />}
    {children}
  </FocusKeeper>
);
