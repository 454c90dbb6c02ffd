import { useId, useState } from 'react';
import { providerSources } from '../../../contracts/models/provider.js';
import type { providerStatus } from '../../../contracts/models/provider-status.js';
import type { Bridge } from '../../shared/bridge.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { Field } from '../../shared/kit/field.js';
import { Notice } from '../../shared/kit/notice.js';
import { Select } from '../../shared/kit/select.js';
import { t } from '../../shared/language/translate.js';
import { useAct } from '../../shared/use-act.js';
import type { KeyProvider } from '../setup/model-setup.js';
import { type KeyAction, KeyEditor } from './key-editor.js';

interface Props {
  api: Bridge;
  status: providerStatus;
  onChanged: (status: providerStatus) => void;
}

export function ProviderApiKeys({ api, status, onChanged }: Props) {
  const title = useId();
  const [provider, setProvider] = useState(() => firstProvider(status));
  const acting = useAct<KeyAction>();
  const { keyStorage } = status;

  return (
    <section aria-labelledby={title} className="grid gap-3 border-t border-line pt-4">
      <div>
        <h3 id={title} className="font-semibold">
          {t('API keys')}
        </h3>
        <p className="text-pretty text-ink-2">
          {t(
            'Choose a provider, then paste a new or replacement API key. Saving applies to future requests without restarting.',
          )}
        </p>
      </div>
      <Field label={t('API key provider')}>
        <Select
          busy={acting.busy}
          value={provider}
          onChange={(chosen) => {
            setProvider(chosen);
            acting.clear();
          }}
          choices={providerSources.map((source) => ({ value: source.provider, label: source.name }))}
        />
      </Field>
      <KeyEditor key={provider} api={api} status={status} onChanged={onChanged} provider={provider} acting={acting} />
      <Disclosure title={t('API key storage')}>
        <div className="grid gap-1 text-xs text-pretty text-ink-3">
          <p>
            {t(
              'Saved keys are encrypted with the secure storage of this computer. They count before keys of the environment in which the application was started.',
            )}
          </p>
          {keyStorage && <p className="font-mono wrap-anywhere select-all">{keyStorage.path}</p>}
        </div>
      </Disclosure>
      {keyStorage?.error && <Notice tone="bad">{t(keyStorage.error)}</Notice>}
    </section>
  );
}

/** The provider of the default profile, if it takes a key. */
function firstProvider({ tiers, defaultTier }: providerStatus): KeyProvider {
  const used = tiers.find(({ tier }) => tier === defaultTier)?.profile.provider;
  return providerSources.find(({ provider }) => provider === used)?.provider ?? 'openrouter';
}
