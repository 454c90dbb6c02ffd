import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { AccountFrame } from './account-frame.js';
import { DatabaseForm } from './database-form.js';
import { type AccountFormProps, useAccount } from './use-account.js';

/** One SQL database that agents can read. */
export function DatabaseAccount(props: AccountFormProps) {
  useUiLocale();
  const account = useAccount(props);
  return (
    <AccountFrame
      account={account}
      title={t('SQL Database')}
      hint={t('Connect PostgreSQL, Microsoft SQL Server or an existing SQLite file for read-only queries.')}
      add={t('Add database')}
    >
      <DatabaseForm account={account} />
    </AccountFrame>
  );
}
