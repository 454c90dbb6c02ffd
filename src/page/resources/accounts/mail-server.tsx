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

interface Props {
  kind: 'imap' | 'smtp';
  server: MailServerSettings;
  onChange: (server: MailServerSettings) => void;
  password: string;
  onPassword: (password: string) => void;
}

/** One of the two servers of a mail account. */
export function MailServer({ kind, server, onChange, password, onPassword }: Props) {
  const { host, port, security, authentication, username = '', ca = '' } = server;
  const labels = serverLabels[kind];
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
        <Field name={`${kind}.host`} label={t(labels.host)}>
          <TextField
            spellCheck={false}
            autoComplete="off"
            value={host}
            onChange={({ target }) => change({ host: target.value })}
          />
        </Field>
        <Field name={`${kind}.port`} label={t(labels.port)}>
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
            <Field name={`${kind}.username`} label={t(labels.username)}>
              <TextField
                spellCheck={false}
                autoComplete="off"
                value={username}
                onChange={({ target }) => change({ username: target.value })}
              />
            </Field>
            <Field name={`${kind}.password`} label={t(labels.password)}>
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
      <Field name={`${kind}.ca`} label={t(labels.ca)}>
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
