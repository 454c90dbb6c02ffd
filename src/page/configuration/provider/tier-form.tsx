import { useId } from 'react';
import type { Envelope } from '../../../contracts/failure.js';
import { providerName, supportedProviders, ThinkingLevelSchema } from '../../../contracts/models/provider.js';
import type { providerStatus } from '../../../contracts/models/provider-status.js';
import type { Bridge } from '../../shared/bridge.js';
import { Badge } from '../../shared/kit/badge.js';
import { Button } from '../../shared/kit/button.js';
import { Field } from '../../shared/kit/field.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { intoView } from '../../shared/kit/into-view.js';
import { Notice } from '../../shared/kit/notice.js';
import { Select } from '../../shared/kit/select.js';
import { SuggestField } from '../../shared/kit/suggest-field.js';
import { t } from '../../shared/language/translate.js';
import type { Data } from '../../shared/operations.js';
import { FieldFault } from '../../shared/settings/field-fault.js';
import { SettingDraft } from '../../shared/settings/setting-draft.js';
import { isSame, useDraft } from '../../shared/settings/use-draft.js';
import { useAct } from '../../shared/use-act.js';
import { useModelSearch } from '../setup/use-model-search.js';

type Tier = providerStatus['tiers'][number];
type Profile = Tier['profile'];

interface Props {
  api: Bridge;
  credentials: providerStatus['credentials'];
  /** `isDefault` follows what the user has chosen, saved or not. */
  tier: Tier;
  onMakeDefault: () => void;
  onChanged: (status: providerStatus) => void;
}

/** One of the three model profiles. */
export function TierForm({ api, credentials, tier, onMakeDefault, onChanged }: Props) {
  const title = useId();
  const [draft, setDraft] = useDraft(tier.profile, `models.${tier.tier}`);
  const { busy, error, notice, act, clear } = useAct();
  const models = useModelSearch(api, draft.provider, draft.model);
  const changed = !isSame(draft, tier.profile);
  const name = t(tier.tier);

  const edit = (change: Partial<Profile>) => {
    setDraft({ ...draft, ...change });
    clear();
  };

  const test = () =>
    act('testing', async () => {
      const answer = await api.invoke('provider.check', { tier: tier.tier }).catch(() => undefined);
      const fresh = await api.invoke('provider.status', {}).catch(() => undefined);
      if (fresh?.ok) onChanged(fresh.data);
      return describeAnswer(answer);
    });

  return (
    <FocusKeeper aria-labelledby={title} className="grid gap-3 rounded-lg border border-line p-3">
      <SettingDraft
        value={[draft.provider, draft.model, draft.thinkingLevel]}
        request={() => {
          const model = draft.model.trim();
          if (!model) throw new FieldFault(`${tier.tier}-model`, t('A model is required for each profile.'));
          if (!changed) return undefined;
          return { operation: 'provider.configure', input: { tier: tier.tier, ...draft, model } };
        }}
      />
      <header className="flex min-h-7 items-center gap-2">
        <h4 id={title} aria-label={t('{v0} profile', { v0: name })} className="font-semibold capitalize">
          {name}
        </h4>
        <p className="min-w-0 flex-1 text-pretty text-ink-2">{t(tier.purpose)}</p>
        {tier.isDefault ? (
          <Badge tone="info">{t('Default')}</Badge>
        ) : (
          <Button onClick={onMakeDefault}>{t('Make default')}</Button>
        )}
      </header>
      <div className="grid gap-3 min-[880px]:grid-cols-[10rem_1fr_7rem]">
        <Field label={t('Provider')}>
          <Select
            value={draft.provider}
            onChange={(provider) => edit({ provider, model: '' })}
            choices={supportedProviders.map((each) => ({ value: each.provider, label: each.name }))}
          />
        </Field>
        <Field name={`${tier.tier}-model`} label={t('Model')}>
          <SuggestField
            required
            maxLength={120}
            value={draft.model}
            onChange={(model) => edit({ model })}
            suggestions={models}
          />
        </Field>
        <Field label={t('Thinking')}>
          <Select
            value={draft.thinkingLevel}
            onChange={(thinkingLevel) => edit({ thinkingLevel })}
            choices={ThinkingLevelSchema.options.map((level) => ({ value: level, label: t(level) }))}
          />
        </Field>
      </div>
      <footer className="flex items-center gap-3">
        <div className="min-w-0 flex-1 text-xs text-pretty text-ink-3">
          <p>{hintFor(draft, tier, changed, credentials)}</p>
          {changed && <p>{t('Save changes before testing this profile.')}</p>}
        </div>
        <Button look="line" disabled={changed || !tier.ready} busy={busy} onClick={test}>
          {busy ? t('Testing…') : t('Test connection')}
        </Button>
      </footer>
      {(error || notice) && (
        <div ref={intoView}>
          <Notice tone={error ? 'bad' : 'ok'}>{error || notice}</Notice>
        </div>
      )}
    </FocusKeeper>
  );
}

/** What a test has shown, or throws why it has failed. */
function describeAnswer(answer?: Envelope<Data<'provider.check'>>): string {
  if (!answer) throw new Error(t('The request could not finish. Check the connection and try again.'));
  if (!answer.ok) {
    const { message, invalidParameters: fields } = answer.error;
    throw new Error(fields.length ? `${message} Check ${fields.join(' and ')}.` : message);
  }
  const { latencyMs, model } = answer.data;
  const seconds = (latencyMs / 1_000).toFixed(1);
  return t('The provider answered in {seconds}s using {model}.', { seconds, model });
}

function hintFor({ provider }: Profile, tier: Tier, changed: boolean, credentials: providerStatus['credentials']) {
  if (!credentials.some((credential) => credential.provider === provider && credential.present)) {
    return t('No credential for {v0}. Sign in above for Codex, or configure the provider API key.', {
      v0: providerName(provider),
    });
  }
  if (!changed && tier.modelKnown === false) return t('This model is not in the provider catalog.');
  if (!changed && tier.modelKnown === null) {
    return t('The model catalog could not be read, so this id cannot be checked here.');
  }
  return t('Type to search the models this provider offers.');
}
