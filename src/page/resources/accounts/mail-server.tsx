import { Field, TextArea, TextField } from '../../shared/kit/field.js';
import { NumberField } from '../../shared/kit/number-field.js';
import { Select } from '../../shared/kit/select.js';
import { phrase, t } from '../../shared/language/translate.js';
import { type MailAuthentication, type MailServerSettings, withAuthentication } from './mail-draft.js';

const serverLabels = {
  imap: {
    host: phrase('IMAP server'),
    port: phrase('IMAP port'),
    security: phrase('IMAP connection security'),
    authentication: phrase('IMAP authentication'),
    username: phrase('IMAP username'),
    password: phrase('IMAP password'),
    ca: phrase('IMAP CA certificate (optional)'),
  },
  smtp: {
    host: phrase('SMTP server'),
    port: phrase('SMTP port'),
    security: phrase('SMTP connection security'),
    authentication: phrase('SMTP authentication'),
    username: phrase('SMTP username'),
    password: phrase('SMTP password'),
    ca: phrase('SMTP CA certificate (optional)'),
  },
} as const;

/** For somebody who has only ever opened their mail in an application that knew all this. */
const serverHints = {
  imap: {
    port: phrase('Usually 993 with TLS, 143 with STARTTLS.'),
    username: phrase('Usually your whole email address.'),
    password: phrase(
      'If your provider asks for an App Password, create one in the security settings of your mail account.',
    ),
  },
  smtp: {
    port: phrase('Usually 587 with STARTTLS, 465 with TLS.'),
    username: phrase('Usually the same as for IMAP.'),
    password: phrase('Usually the same as for IMAP.'),
  },
} as const;

interface Props {
  kind: 'imap' | 'smtp';
  /** The account's address, which tells where its servers may be. */
  email: string;
  server: MailServerSettings;
  onChange: (server: MailServerSettings) => void;
  password: string;
  onPassword: (password: string) => void;
}

/** One of the two servers of a mail account. */
export function MailServer({ kind, email, server, onChange, password, onPassword }: Props) {
  const { host, port, security, authentication, username = '', ca = '' } = server;
  const labels = serverLabels[kind];
  const hints = serverHints[kind];
  const likely = `${kind}.${email.split('@')[1] || 'example.com'}`;
  const hasLogin = authentication !== 'none';
  const change = (part: Partial<MailServerSettings>) => onChange({ ...server, ...part });
  const choose = (next: MailAuthentication) => {
    onChange(withAuthentication(server, next));
    if (next === 'none') onPassword('');
  };
  const securities = [
    { value: 'tls', label: 'TLS' },
    { value: 'starttls', label: 'STARTTLS' },
    ...(hasLogin ? [] : [{ value: 'none', label: t('No encryption (trusted internal relay only)') } as const]),
  ] as const;
  const authentications = [
    { value: 'password', label: t('Account and password') },
    { value: 'app-password', label: 'App Password' },
    ...(kind === 'smtp' ? [{ value: 'none', label: t('No login (SMTP relay)') } as const] : []),
  ] as const;
  return (
    <fieldset className="grid min-w-0 gap-4 rounded-lg border border-line p-4">
      <legend className="-ml-1 px-1 font-semibold">{kind.toUpperCase()}</legend>
      <div className="grid grid-cols-[repeat(auto-fit,minmax(min(240px,100%),1fr))] items-start gap-4">
        <Field
          name={`${kind}.host`}
          label={t(labels.host)}
          hint={t('Your mail provider names it in its help. It is often {server}.', { server: likely })}
        >
          <TextField
            spellCheck={false}
            autoComplete="off"
            value={host}
            onChange={({ target }) => change({ host: target.value.trim() })}
          />
        </Field>
        <Field name={`${kind}.port`} label={t(labels.port)} hint={t(hints.port)}>
          <NumberField value={port} onChange={(next) => change({ port: next })} />
        </Field>
        <Field label={t(labels.security)}>
          <Select value={security} choices={securities} onChange={(next) => change({ security: next })} />
        </Field>
        <Field label={t(labels.authentication)}>
          <Select value={authentication} choices={authentications} onChange={choose} />
        </Field>
        {hasLogin && (
          <>
            <Field name={`${kind}.username`} label={t(labels.username)} hint={t(hints.username)}>
              <TextField
                spellCheck={false}
                autoComplete="off"
                value={username}
                onChange={({ target }) => change({ username: target.value })}
              />
            </Field>
            <Field name={`${kind}.password`} label={t(labels.password)} hint={t(hints.password)}>
              <TextField
                type="password"
                autoComplete="new-password"
                value={password}
                onChange={({ target }) => onPassword(target.value)}
              />
            </Field>
          </>
        )}
      </div>
      <Field
        name={`${kind}.ca`}
        label={t(labels.ca)}
        hint={t('Leave it empty, unless you were given a certificate for this server.')}
      >
        <TextArea
          spellCheck={false}
          rows={2}
          className="font-mono"
          value={ca}
          onChange={({ target }) => change({ ca: target.value || undefined })}
        />
      </Field>
    </fieldset>
  );
}
