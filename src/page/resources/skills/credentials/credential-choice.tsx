import { USER_LOGIN_CREDENTIAL_ID } from '../../../../contracts/skills/skills.js';
import { Button } from '../../../shared/kit/button.js';
import { Field } from '../../../shared/kit/field.js';
import { Select } from '../../../shared/kit/select.js';
import { t } from '../../../shared/language/translate.js';
import type { Credential } from '../library-skill.js';

interface Props {
  /** Empty for none. */
  value: string;
  credentials: readonly Credential[];
  onChange: (id: string) => void;
  onManage: () => void;
}

/** What a new skill signs in with. */
export const CredentialChoice = ({ value, credentials, onChange, onManage }: Props) => (
  <Field label={t('Credential (optional — can be left blank)')}>
    <div className="flex flex-wrap gap-2">
      <div className="min-w-48 flex-1">
        <Select
          value={value}
          choices={[
            {
              value: USER_LOGIN_CREDENTIAL_ID,
              label: t('Let user log in when using (CLI / interactive login)'),
            },
            { value: '', label: t('None (no credential required)') },
            ...credentials.map((credential) => ({ value: credential.id, label: titleOf(credential) })),
          ]}
          onChange={onChange}
        />
      </div>
      <Button look="line" size="md" onClick={onManage}>
        {t('+ New / Manage Credential')}
      </Button>
    </div>
  </Field>
);

const titleOf = ({ label, type, loginWhenNecessary }: Credential): string =>
  `${label} (${type}${type === 'oauth' && loginWhenNecessary ? ' · login when necessary' : ''})`;
