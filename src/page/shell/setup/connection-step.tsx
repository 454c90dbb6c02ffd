import { KeyRound, type LucideIcon, UserRound } from 'lucide-react';
import { providerName, providerSources } from '../../../contracts/models/provider.js';
import type { providerStatus } from '../../../contracts/models/provider-status.js';
import type { Bridge } from '../../shared/bridge.js';
import { classes } from '../../shared/kit/classes.js';
import { Field, TextField } from '../../shared/kit/field.js';
import { Select } from '../../shared/kit/select.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { CodexLogin } from './codex-login.js';
import { hasCredential, type ModelSetup } from './model-setup.js';
import { Step } from './step.js';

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
  const way = (id: typeof method, label: string, icon: LucideIcon) => (
    <Way icon={icon} label={label} chosen={method === id} onClick={() => setup.choose({ method: id })} />
  );

  return (
    <Step title={t('1. Choose how to connect')} disabled={!!busy}>
      <div className="grid gap-2 min-[480px]:grid-cols-2">
        {way('api', t('Use an API key'), KeyRound)}
        {way('subscription', t('Use a ChatGPT subscription'), UserRound)}
      </div>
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
    </Step>
  );
}

interface WayProps {
  icon: LucideIcon;
  label: string;
  chosen: boolean;
  onClick: () => void;
}

const Way = ({ icon: Icon, label, chosen, onClick }: WayProps) => (
  <button
    type="button"
    aria-pressed={chosen}
    onClick={onClick}
    className={classes(
      'flex min-h-12 items-center gap-2.5 rounded-lg border px-3 text-left font-medium disabled:opacity-45',
      chosen ? 'border-accent-ink bg-accent-soft text-accent-ink' : 'border-line-strong hover:not-disabled:bg-fill',
    )}
  >
    <Icon aria-hidden className="size-4 shrink-0" strokeWidth={1.75} />
    {label}
  </button>
);
