import { KeyRound, UserRound } from 'lucide-react';
import { providerName, providerSources } from '../../../contracts/models/provider.js';
import type { providerStatus } from '../../../contracts/models/provider-status.js';
import type { Bridge } from '../../shared/bridge.js';
import { ChoiceCard, ChoiceCards } from '../../shared/kit/choice-cards.js';
import { Field, TextField } from '../../shared/kit/field.js';
import { Section } from '../../shared/kit/section.js';
import { Select } from '../../shared/kit/select.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { CodexLogin } from './codex-login.js';
import { hasCredential, type ModelSetup } from './model-setup.js';

interface Props {
  api: Bridge;
  setup: ModelSetup;
  status: providerStatus;
  onChanged: (status: providerStatus) => void;
  /** The form that Enter in the key field sends. */
  form: string;
}

export function ConnectionStep({ api, setup, status, onChanged, form }: Props) {
  const { method, keyProvider, key, busy } = useStore(setup.store, (state) => state);

  return (
    <Section title={t('1. Choose how to connect')} disabled={!!busy}>
      <ChoiceCards
        label={t('1. Choose how to connect')}
        value={method}
        onChange={(chosen) => setup.choose({ method: chosen })}
      >
        <ChoiceCard value="api" icon={KeyRound} title={t('Use an API key')} />
        <ChoiceCard value="subscription" icon={UserRound} title={t('Use a ChatGPT subscription')} />
      </ChoiceCards>
      {method === 'subscription' && <CodexLogin api={api} onChanged={onChanged} look="solid" />}
      {method === 'api' && (
        <>
          <Field label={t('Provider')}>
            <Select
              label={t('Setup provider')}
              value={keyProvider}
              onChange={(chosen) => setup.choose({ keyProvider: chosen })}
              choices={providerSources.map(({ provider, name }) => ({ value: provider, label: name }))}
            />
          </Field>
          <Field
            label={t('API key')}
            hint={t(
              'Create an API key in your {provider} account and paste it here. {provider} bills what you use. The key is encrypted and kept on this computer.',
              { provider: providerName(keyProvider) },
            )}
          >
            <TextField
              type="password"
              autoComplete="off"
              spellCheck={false}
              form={form}
              value={key}
              onChange={({ target }) => setup.type({ key: target.value })}
            />
          </Field>
          {hasCredential(status, keyProvider) && (
            <p className="text-ok-ink">{t('An existing key was found. You can use it or enter a replacement.')}</p>
          )}
        </>
      )}
    </Section>
  );
}
