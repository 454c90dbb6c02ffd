import { t } from '../../shared/language/translate.js';
import type { Account } from '../../shared/read-accounts.js';

/** Where an account is, in a line or two. Only the names of fields are translated. */
export function AccountDetails({ account }: { account: Account }) {
  const { connectorId, accountEmail, mailConfiguration: mail, databaseConfiguration: database } = account;
  if (database) {
    return (
      <ul className="flex flex-wrap gap-x-3">
        {databaseFacts(database).map(([name, value]) => (
          <li key={name}>
            {name}: {value}
          </li>
        ))}
      </ul>
    );
  }
  return (
    <>
      {mail && (
        <p>
          {`${mail.email} · IMAP ${mail.imap.host}:${mail.imap.port}`}
          {mail.smtp && ' · SMTP'}
        </p>
      )}
      <p>{accountEmail ?? (connectorId === 'vopra' ? 'Network connection' : 'Service account')}</p>
    </>
  );
}

const engines = { mssql: 'Microsoft SQL Server', sqlite: 'SQLite', postgresql: 'PostgreSQL' };

function databaseFacts(database: NonNullable<Account['databaseConfiguration']>): [string, string][] {
  const engine: [string, string] = [t('Database engine'), engines[database.engine]];
  if (database.engine === 'sqlite') return [engine, [t('SQLite file path'), database.path]];
  return [
    engine,
    [t('Server'), `${database.host}:${database.port}`],
    [t('Database'), database.database],
    [t('Username'), database.username],
  ];
}
