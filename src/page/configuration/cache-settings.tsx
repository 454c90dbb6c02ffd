import type { CacheSettingsSchema } from '../../contracts/models/cache.js';
import { CODEX } from '../../contracts/models/codex.js';
import type { SettingsSchema } from '../../contracts/settings/settings.js';
import type { Bridge } from '../shared/bridge.js';
import { Checkbox } from '../shared/kit/checkbox.js';
import { Field } from '../shared/kit/field.js';
import { Select } from '../shared/kit/select.js';
import { phrase, t } from '../shared/language/translate.js';
import { Card } from '../shared/settings/card.js';
import { SettingDraft } from '../shared/settings/setting-draft.js';
import { isSame, useDraft } from '../shared/settings/use-draft.js';
import { CacheStatus } from './cache-status.js';

const retentions: Readonly<Record<CacheSettingsSchema['retention'], string>> = {
  short: phrase('Standard (recommended)'),
  long: phrase('Longer, where supported'),
  none: phrase('Disable client cache hints'),
};

const warmings: Readonly<Record<CacheSettingsSchema['warming'], string>> = {
  off: phrase('Off — no extra refresh requests'),
  streaming: phrase('During active runs'),
  idle: phrase('During runs and between follow-ups'),
};

const choicesOf = <Value extends string>(labels: Readonly<Record<Value, string>>) =>
  (Object.keys(labels) as Value[]).map((value) => ({ value, label: t(labels[value]) }));

export function CacheSettings({ api, settings }: { api: Bridge; settings: SettingsSchema }) {
  const [draft, setDraft] = useDraft(settings.cache, 'execution.cache');
  const { provider } = settings.modelProfiles[settings.defaultTier];
  return (
    <Card
      title={t('Prompt caching')}
      description={t('Reuse unchanged instructions and conversation context when your provider supports it.')}
    >
      <SettingDraft
        value={draft}
        request={() =>
          isSame(settings.cache, draft) ? undefined : { operation: 'settings.update', input: { cache: draft } }
        }
      />
      <p className="text-pretty text-ink-2">{provider === CODEX ? forCodex : forOthers}</p>
      <Field
        label={t('Prompt cache retention')}
        hint={t(
          'Providers choose the actual lifetime. Disabling hints does not guarantee that the provider disables automatic caching. Codex does not expose a longer-retention control through Pi.',
        )}
      >
        <Select
          value={draft.retention}
          onChange={(retention) => setDraft({ ...draft, retention })}
          choices={choicesOf(retentions)}
        />
      </Field>
      <Field
        label={t('Cache warming')}
        hint={t(
          'Warming sends additional provider requests and uses tokens or subscription allowance. It runs only when Pi knows the cache lifetime and estimates enough savings. Off leaves ordinary prompt caching enabled. Disabling cache hints also stops warming.',
        )}
      >
        <Select
          value={draft.warming}
          onChange={(warming) => setDraft({ ...draft, warming })}
          choices={choicesOf(warmings)}
        />
      </Field>
      {draft.warming === 'idle' && (
        <p className="text-pretty text-ink-2">
          {t(
            'Between-run warming can continue while the app stays open, for up to 30 minutes after the last real request. Choose it for frequent follow-ups with large, repeated context; avoid it for infrequent reports.',
          )}
        </p>
      )}
      <Checkbox checked={draft.showNotices} onChange={(showNotices) => setDraft({ ...draft, showNotices })}>
        {t('Include cache decisions in execution diagnostics')}
      </Checkbox>
      <CacheStatus api={api} />
    </Card>
  );
}

const forCodex =
  'Use standard retention. Codex manages caching automatically; longer retention and warming are not guaranteed. API price estimates do not measure subscription savings.';
const forOthers =
  'Start with standard retention and warming during active runs. Consider idle warming for frequent follow-ups with a large repeated context, only when the model is eligible. For isolated or infrequent tasks, turn warming off.';
