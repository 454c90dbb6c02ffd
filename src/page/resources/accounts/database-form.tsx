/*
 * Shows the form for one database account and runs its save, its connection test and its trial
 * read. What is typed lives in a draft that only save sends, while test and read name the saved
 * account by its id. All three run through perform of the account, and refusals by the host pass
 * namingFields first, so that they speak of the fields shown here. The engine decides between a
 * file path and the server fields, and it can be chosen only while the account is new and nothing
 * is saved.
 */
import { ask } from '../../shared/bridge.js';
import { hasFaults } from '../../shared/kit/faults.js';
import { Field, TextField } from '../../shared/kit/field.js';
import { Form } from '../../shared/kit/form.js';
import { PathField } from '../../shared/kit/path-field.js';
import { Select } from '../../shared/kit/select.js';
import { phrase, t } from '../../shared/language/translate.js';
import { isSame } from '../../shared/settings/use-draft.js';
import { AccountButtons } from './account-buttons.js';
import { AccountAccess, AccountUpkeep } from './account-upkeep.js';
import { databaseDraftOf, databaseFaults, databaseSettings, requiredName, withEngine } from './database-draft.js';
import { namingFields } from './database-failure.js';
import { DatabaseServer } from './database-server.js';
import { type Account, nextStep, type SavedAccount } from './use-account.js';
import { useAccountDraft } from './use-account-draft.js';

const engines = [
  { value: 'postgresql', label: 'PostgreSQL' },
  { value: 'sqlite', label: 'SQLite' },
  { value: 'mssql', label: 'Microsoft SQL Server' },
] as const;

const lost = 'Database operation failed';

export function DatabaseForm({ account }: { account: Account }) {
  const { api, isNew, saved, busy, perform } = account;
  const [draft, change] = useAccountDraft(saved, databaseDraftOf);
  const { engine, label, path, password } = draft;
  // The name is compared without the blanks around it, so "Lab " over a saved "Lab" is no edit.
  // The password belongs to the draft and starts empty, so typing one is an edit even if nothing
  // else differs.
  const edited = !isSame({ ...draft, label: label.trim() }, databaseDraftOf(saved));
  const next = nextStep(saved, edited);

  const check = () => {
    const faults = databaseFaults(draft);
    // The message is for the form as a whole. The faults are returned in either case, since they
    // say which fields are meant.
    if (hasFaults(faults)) account.stop(phrase('Complete or correct the highlighted fields.'));
    return faults;
  };
  const save = () =>
    perform(
      'saving',
      async () => {
        const settings = { label, databaseConfiguration: databaseSettings(draft) };
        // The settings go first, because the password is stored under the id and revision that
        // come back. For a new account there is neither before this call.
        let connection = await account.save(`sql-${engine}`, settings).catch(namingFields);
        // An empty password is not sent, so the stored one stays. The engine is asked too, because
        // a password typed for a server remains in the draft after switching to SQLite, where its
        // field is gone.
        if (engine !== 'sqlite' && password) {
          const { id, revision: expectedRevision } = connection;
          const secret = { id, expectedRevision, secret: password };
          // The answer takes the place of the earlier connection, so that finish gets the state
          // after the password was stored.
          connection = await ask(api, 'connections.credential.save', secret).catch(namingFields);
          // Reached only when the host has accepted the password. After a refusal it stays in the
          // field for the next attempt.
          change({ password: '' });
        }
        account.finish(connection);
        return phrase('Settings saved. Test connection next.');
      },
      lost,
    );
  const test = ({ id, revision: expectedRevision }: SavedAccount) =>
    perform(
      'testing',
      async () => {
        // The revision ties the test to the settings that this form knows. The answer is not
        // looked at: that no refusal came is the success.
        await ask(api, 'database.test', { id, expectedRevision }).catch(namingFields);
        return phrase('Connection verified. Review application access, then select this connection in Agent Settings.');
      },
      lost,
    );
  const read = ({ id }: SavedAccount) =>
    perform(
      'reading',
      async () => {
        const sql = 'SELECT 1 AS connection_test';
        const { rows } = await ask(api, 'database.query', { id, sql }).catch(namingFields);
        // Without a row the value becomes the text "undefined" and fails here. Comparing as text
        // accepts 1 both as a number and as a string, whichever the database driver delivers.
        if (String(rows[0]?.[0]) !== '1') throw new Error('Unexpected query result');
        return phrase('Read test passed. SELECT 1 returned 1.');
      },
      lost,
    );

  return (
    <>
      <Field label={t('Database engine')}>
        <Select
          value={engine}
          choices={engines}
          disabled={!isNew || saved !== undefined}
          busy={busy}
          onChange={(chosen) => {
            // This passes the whole draft with the default port of the chosen engine, so a port
            // typed before is replaced, while host, name and the rest stay.
            change(withEngine(draft, chosen));
            account.clearError();
          }}
        />
      </Field>
      {/* What was wrong with the fields of another engine is forgotten. */}
      <Form key={engine} check={check} onSubmit={save} className="grid gap-4">
        <Field name="label" label={requiredName(t('Connection name'))}>
          <TextField
            required
            disabled={!!busy}
            value={label}
            onChange={({ target }) => change({ label: target.value })}
          />
        </Field>
        {engine === 'sqlite' ? (
          <Field
            name="path"
            label={requiredName(t('SQLite file path'))}
            hint={t('Choose an existing SQLite database file.')}
          >
            <PathField
              required
              disabled={!!busy}
              api={api}
              mode="file"
              choose={t('Choose SQLite file')}
              value={path}
              onChange={(next) => change({ path: next })}
            />
          </Field>
        ) : (
          <DatabaseServer draft={draft} onChange={change} isNew={isNew} disabled={!!busy} />
        )}
        <AccountButtons account={account} next={next} onTest={test} onRead={read} />
        {saved && edited && <p className="text-ink-2">{t('Tests use the saved settings. Save yours first.')}</p>}
      </Form>
      {saved && (
        <>
          <AccountAccess account={account} saved={saved} capability="database.read" next={next} />
          <AccountUpkeep account={account} saved={saved} lost={lost} />
        </>
      )}
    </>
  );
}
