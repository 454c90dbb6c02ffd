/*
 * Shows the form for one mail account and runs its save, its connection test and its trial read
 * through perform of the account. The settings are one nested object in the draft, with the
 * passwords beside it. Saving stores the settings first and the passwords second, while test and
 * read name only the saved account, which is why an edited draft has to be saved before them. The
 * outgoing message is held here and not in OutgoingMail, because saving and the upkeep of the
 * account have to drop it.
 */
import { useState } from 'react';
import { MailConfigurationSchema } from '../../../contracts/connections/mail-configuration.js';
import { ask } from '../../shared/bridge.js';
import { Checkbox } from '../../shared/kit/checkbox.js';
import { Field, TextField } from '../../shared/kit/field.js';
import { Form } from '../../shared/kit/form.js';
import { phrase, t } from '../../shared/language/translate.js';
import { AccountButtons } from './account-buttons.js';
import { AccountAccess, AccountUpkeep } from './account-upkeep.js';
import { isEdited, type MailDraft, mailDraftOf, mailObstacle, newSmtp } from './mail-draft.js';
import { MailServer } from './mail-server.js';
import { OutgoingMail, type OutgoingMessage } from './outgoing-mail.js';
import { type Account, nextStep, type SavedAccount } from './use-account.js';
import { useAccountDraft } from './use-account-draft.js';

export function MailForm({ account }: { account: Account }) {
  const { api, saved, busy, perform } = account;
  const [draft, change] = useAccountDraft(saved, mailDraftOf);
  const [message, setMessage] = useState<OutgoingMessage>();
  const { label, settings, imapPassword, smtpPassword } = draft;
  const { email, imap, smtp } = settings;
  // A new account does not count as edited, since there is nothing to compare it with. nextStep
  // gets the missing account itself and can tell.
  const edited = saved !== undefined && isEdited(draft, saved);
  // While a prepared message waits and nothing is edited, neither the buttons nor the access
  // section are given a next step.
  const next = !edited && message?.state === 'prepared' ? undefined : nextStep(saved, edited);

  // The settings are replaced as a whole in the draft, so the untouched parts are copied along.
  // Changing imap this way keeps email and smtp.
  const set = (part: Partial<MailDraft['settings']>) => change({ settings: { ...settings, ...part } });

  const check = () => {
    const obstacle = mailObstacle(draft, saved);
    if (obstacle) account.stop(obstacle.text);
    // An empty object means that nothing stands in the way. Otherwise the faults mark the fields
    // that the message is about.
    return obstacle?.faults ?? {};
  };
  const save = () =>
    perform(
      'saving',
      async () => {
        // Sends what the schema returns and not the object as typed. Settings that do not fit
        // throw here, before anything has reached the host.
        const mailConfiguration = MailConfigurationSchema.parse(settings);
        const connection = await account.save('standard-mail', { label, mailConfiguration });
        // Asking for the IMAP password is enough, because mailObstacle lets no SMTP password
        // through without it. With both blank nothing is sent and the stored ones stay.
        if (imapPassword) {
          // The revision has to be the one that saving has just returned. The one in saved is
          // older, and a new account has none.
          const { id, revision: expectedRevision } = connection;
          // With a relay without a login, or without SMTP, the key is left out instead of being
          // sent as empty text.
          const passwords = { imapPassword, ...(smtpPassword && { smtpPassword }) };
          await ask(api, 'mail.credentials.save', { id, expectedRevision, ...passwords });
          // Comes after the answer of the host, so a refusal leaves both passwords in their
          // fields.
          change({ imapPassword: '', smtpPassword: '' });
        }
        // The message was prepared under the earlier settings, so it is dropped once the new ones
        // are stored.
        setMessage(undefined);
        account.finish(connection);
        return phrase('Settings saved. Test connection next.');
      },
      lost,
    );
  const test = ({ id, revision: expectedRevision }: SavedAccount) =>
    perform(
      'testing',
      async () => {
        const { smtpError } = await ask(api, 'mail.test', { id, expectedRevision });
        // A failure of SMTP alone is returned and not thrown, so it is shown as the outcome of a
        // finished test. Without such a text the result is the confirmation.
        return smtpError || verified;
      },
      lost,
    );
  const read = ({ id }: SavedAccount) =>
    perform(
      'reading',
      async () => {
        // The folders are not used. Getting them without a refusal is the proof that reading
        // works.
        await ask(api, 'mail.folders', { id });
        return phrase('IMAP read access verified. No messages were changed.');
      },
      lost,
    );

  // Switching SMTP off builds settings without the smtp key and empties its password; a password
  // left behind would make mailObstacle demand the IMAP one for a server that is gone. Switching
  // it on starts from newSmtp, with port 587 and starttls, so what was typed there earlier does
  // not return. The fieldset disables all inputs at once while an action runs, and its class keeps
  // it from becoming a box of its own in the grid.
  return (
    <>
      <Form check={check} onSubmit={save} className="grid gap-4">
        <fieldset role="presentation" disabled={!!busy} className="contents">
          <div className="grid grid-cols-[repeat(auto-fit,minmax(min(240px,100%),1fr))] items-start gap-4">
            <Field name="label" label={t('Connection name')}>
              <TextField value={label} onChange={({ target }) => change({ label: target.value })} />
            </Field>
            <Field name="email" label={t('Email address')}>
              <TextField type="email" value={email} onChange={({ target }) => set({ email: target.value })} />
            </Field>
          </div>
          <MailServer
            kind="imap"
            email={email}
            server={imap}
            onChange={(next) => set({ imap: next })}
            password={imapPassword}
            onPassword={(next) => change({ imapPassword: next })}
          />
          <Checkbox
            checked={smtp !== undefined}
            onChange={(wanted) =>
              change({ settings: { email, imap, ...(wanted && { smtp: newSmtp }) }, smtpPassword: '' })
            }
          >
            {t('Enable optional SMTP sending')}
          </Checkbox>
          {smtp && (
            <MailServer
              kind="smtp"
              email={email}
              server={smtp}
              onChange={(next) => set({ smtp: next })}
              password={smtpPassword}
              onPassword={(next) => change({ smtpPassword: next })}
            />
          )}
        </fieldset>
        <p className="text-xs text-pretty text-ink-3">
          {t(
            'Passwords are stored encrypted and never sent to the Agent. App Password uses the same login protocol as a regular password. After changing server settings, re-enter passwords. Leave both blank to retain unchanged credentials.',
          )}
        </p>
        <AccountButtons account={account} next={next} mustSave={edited} onTest={test} onRead={read} />
        {edited && <p className="text-ink-2">{t('Save settings before testing or sending.')}</p>}
      </Form>
      {saved && (
        <>
          <AccountAccess account={account} saved={saved} capability="mail.read" next={next} />
          {smtp && (
            <OutgoingMail account={account} id={saved.id} message={message} onMessage={setMessage} disabled={edited} />
          )}
          <AccountUpkeep
            account={account}
            saved={saved}
            lost={lost}
            removesAlone
            onChanged={(done) => {
              // Any change by the upkeep drops the message, but only disconnecting has a text of
              // its own, as the passwords are then needed again.
              setMessage(undefined);
              return done === 'disconnecting' ? disconnected : undefined;
            }}
          />
        </>
      )}
    </>
  );
}

/**
 * These texts may stand below the component, because it reads them only when it runs, after the
 * module has loaded.
 */
const lost = phrase('Mail operation failed.');
const verified = phrase(
  'Mail connection verified. No email was sent. Review application access, then select the account in Agent Settings.',
);
const disconnected = phrase('Disconnected. Re-enter passwords to connect again.');
