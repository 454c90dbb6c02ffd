/*
 * Renders the fields for an engine that is reached over the network. It keeps no state: the values
 * come from the draft, and an input reports just its own key through onChange, leaving the rest of
 * the draft to the form. The engine changes only words here, namely the notice for SQL Server and
 * the hint about the port. The names given to the fields are the keys that databaseFaults uses, so
 * the two have to change together.
 */
import { Field, TextArea, TextField } from '../../shared/kit/field.js';
import { NumberField } from '../../shared/kit/number-field.js';
import { Select } from '../../shared/kit/select.js';
import { t } from '../../shared/language/translate.js';
import { type DatabaseDraft, requiredName } from './database-draft.js';

interface Props {
  draft: DatabaseDraft;
  /**
   * Gets only the keys that changed. The receiver has to merge them into the draft, or the other
   * fields would be lost.
   */
  onChange: (part: Partial<DatabaseDraft>) => void;
  /**
   * Changes only the hint for the password. For an existing account blank means that the stored
   * one stays, and the form keeps to this by sending no password then.
   */
  isNew: boolean;
  /** All but the choice of TLS. */
  disabled: boolean;
}

/** Where a database server is, and who signs in there. */
export function DatabaseServer({ draft, onChange, isNew, disabled }: Props) {
  const { engine, port, password, tls, ca } = draft;
  // Anything else is worded as PostgreSQL. SQLite does not get here, because the form shows a file
  // path for it.
  const isSqlServer = engine === 'mssql';
  // One name serves both to read the draft and to write the change, so it is limited to fields
  // that hold plain text and look alike. Port holds a number, and the password and the certificate
  // need other inputs.
  const text = (name: 'host' | 'database' | 'username') => (
    <TextField
      required
      disabled={disabled}
      spellCheck={false}
      autoComplete="off"
      value={draft[name]}
      onChange={({ target }) => onChange({ [name]: target.value })}
    />
  );
  // Built on each rendering, so that the labels are translated at that time. The constant
  // assertion keeps the values literal, so that a chosen one fits the type of tls in the draft.
  const security = [
    { value: 'verify-full', label: t('Verify certificate and hostname') },
    { value: 'disable', label: t('Disabled (local test only)') },
  ] as const;
  // Password and TLS have no field name, as databaseFaults reports nothing for them.
  return (
    <>
      {isSqlServer && (
        <p className="text-pretty text-ink-2">
          {t(
            'SQL Server Authentication: use a dedicated read-only database user. Windows and Entra ID sign-in are not supported yet.',
          )}
        </p>
      )}
      <div className="grid grid-cols-[repeat(auto-fit,minmax(min(240px,100%),1fr))] items-start gap-4">
        <Field
          name="host"
          label={requiredName(t('Host'))}
          hint={t('A hostname or IP address, such as db.example.com or 127.0.0.1. Enter the port separately.')}
        >
          {text('host')}
        </Field>
        <Field
          name="port"
          label={requiredName(t('Port'))}
          hint={
            isSqlServer
              ? t('Default: 1433. Use the configured SQL Server TCP port.')
              : t('Default: 5432. Use the port provided by your database administrator.')
          }
        >
          <NumberField required disabled={disabled} value={port} onChange={(next) => onChange({ port: next })} />
        </Field>
        <Field
          name="database"
          label={requiredName(t('Database'))}
          hint={t('The existing database name, not the connection display name.')}
        >
          {text('database')}
        </Field>
        <Field
          name="username"
          label={requiredName(t('Username'))}
          hint={t('A database user with read access to the tables you need.')}
        >
          {text('username')}
        </Field>
        <Field
          label={t('Password')}
          hint={
            isNew
              ? t('Enter the database user password if the server requires one.')
              : t('Leave blank to keep the saved password.')
          }
        >
          <TextField
            type="password"
            autoComplete="new-password"
            disabled={disabled}
            value={password}
            onChange={({ target }) => onChange({ password: target.value })}
          />
        </Field>
        <Field label="TLS">
          <Select value={tls} choices={security} onChange={(next) => onChange({ tls: next })} />
        </Field>
      </div>
      <Field name="ca" label={t('CA certificate (optional)')}>
        <TextArea
          spellCheck={false}
          rows={2}
          className="font-mono"
          disabled={disabled}
          value={ca}
          onChange={({ target }) => onChange({ ca: target.value })}
        />
      </Field>
    </>
  );
}
