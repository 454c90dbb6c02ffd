import type { Bridge } from '../../../shared/bridge.js';
import { Checkbox } from '../../../shared/kit/checkbox.js';
import { Field, TextField } from '../../../shared/kit/field.js';
import { PathField } from '../../../shared/kit/path-field.js';
import { t } from '../../../shared/language/translate.js';
import { type CredentialDraft, firstCredential } from './credential-kinds.js';

interface Props {
  api: Bridge;
  draft: CredentialDraft;
  onChange: (part: Partial<CredentialDraft>) => void;
}

/** What a credential of the chosen kind needs beside its name. */
export function CredentialFields({ api, draft, onChange }: Props) {
  switch (draft.type) {
    case 'user_login':
      return (
        <Field label={t('CLI login command (optional)')}>
          <TextField
            maxLength={500}
            spellCheck={false}
            placeholder={firstCredential.loginCommand}
            value={draft.loginCommand}
            onChange={({ target }) => onChange({ loginCommand: target.value })}
          />
        </Field>
      );
    case 'account_password':
      return (
        <div className="grid grid-cols-2 gap-4 max-[720px]:grid-cols-1">
          <Field label={t('Account / Username')}>
            <TextField
              maxLength={240}
              spellCheck={false}
              autoComplete="off"
              placeholder="robin"
              value={draft.account}
              onChange={({ target }) => onChange({ account: target.value })}
            />
          </Field>
          <Field label={t('Password / Secret')}>
            <TextField
              type="password"
              maxLength={4_000}
              autoComplete="new-password"
              placeholder="••••••••"
              value={draft.password}
              onChange={({ target }) => onChange({ password: target.value })}
            />
          </Field>
        </div>
      );
    case 'oauth':
      return (
        <>
          <Field label={t('OAuth Login URL')}>
            <TextField
              maxLength={1_000}
              spellCheck={false}
              placeholder={firstCredential.authUrl}
              value={draft.authUrl}
              onChange={({ target }) => onChange({ authUrl: target.value })}
            />
          </Field>
          <Checkbox
            checked={draft.loginWhenNecessary}
            onChange={(loginWhenNecessary) => onChange({ loginWhenNecessary })}
          >
            {t('Login when necessary (defer browser login until needed)')}
          </Checkbox>
        </>
      );
    case 'credential_file':
      return (
        <Field label={t('Credential file path')}>
          <PathField
            api={api}
            mode="file"
            choose={t('Choose credential file…')}
            maxLength={1_000}
            placeholder="/path/to/credentials.json"
            value={draft.filePath}
            onChange={(filePath) => onChange({ filePath })}
          />
        </Field>
      );
  }
}
