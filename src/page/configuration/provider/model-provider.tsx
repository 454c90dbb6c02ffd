import { CircleCheck, CircleDashed } from 'lucide-react';
import type { providerStatus } from '../../../contracts/models/provider-status.js';
import { useBrandName } from '../../shared/brand.js';
import type { Bridge } from '../../shared/bridge.js';
import { Badge } from '../../shared/kit/badge.js';
import { t } from '../../shared/language/translate.js';
import { Card } from '../../shared/settings/card.js';
import { SettingDraft } from '../../shared/settings/setting-draft.js';
import { useDraft } from '../../shared/settings/use-draft.js';
import { CodexLogin } from '../setup/codex-login.js';
import { CredentialSources } from './credential-sources.js';
import { ProviderApiKeys } from './provider-api-keys.js';
import { ProviderFacts } from './provider-facts.js';
import { TierForm } from './tier-form.js';

interface Props {
  api: Bridge;
  status: providerStatus | undefined;
  /** Takes a newer status, which comes back as `status`. */
  onChanged: (status: providerStatus) => void;
}

/** Who answers: keys and the sign-in, which act at once, and the three model profiles, which wait for Save. */
export function ModelProvider({ api, status, onChanged }: Props) {
  const brand = useBrandName();
  const [defaultTier, chooseDefault] = useDraft(status?.defaultTier, 'models.default');
  if (!status || !defaultTier) {
    return (
      <Card title={t('Model provider')}>
        <p role="status">{t('Reading provider state…')}</p>
      </Card>
    );
  }

  return (
    <Card
      title={t('Model provider')}
      description={t(
        'Each profile can use its own provider and model. Readiness means {brand} can start a request, not that one has succeeded.',
        { brand },
      )}
      badge={
        status.ready ? (
          <Badge tone="ok" icon={CircleCheck}>
            {t('Ready to run')}
          </Badge>
        ) : (
          <Badge tone="warn" icon={CircleDashed}>
            {t('Not ready')}
          </Badge>
        )
      }
    >
      <CodexLogin api={api} onChanged={onChanged} />
      <ProviderApiKeys api={api} status={status} onChanged={onChanged} />
      <ProviderFacts status={status} />
      <CredentialSources status={status} />
      <div className="border-t border-line pt-4">
        <h3 className="font-semibold">{t('Model profiles')}</h3>
        <p className="text-pretty text-ink-2">
          {t(
            'Three profiles you can point at different providers and models, so a demanding task and a routine one do not have to share one. They start identical, so one is enough to begin. Work that is not given a profile uses the default one.',
          )}
        </p>
      </div>
      <SettingDraft
        value={defaultTier}
        request={() =>
          defaultTier === status.defaultTier
            ? undefined
            : { operation: 'provider.configure', input: { tier: defaultTier, setDefault: true } }
        }
      />
      {status.tiers.map((entry) => (
        <TierForm
          key={entry.tier}
          api={api}
          credentials={status.credentials}
          tier={{ ...entry, isDefault: entry.tier === defaultTier }}
          onMakeDefault={() => chooseDefault(entry.tier)}
          onChanged={onChanged}
        />
      ))}
    </Card>
  );
}
