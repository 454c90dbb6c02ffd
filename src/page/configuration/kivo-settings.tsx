import { CircleCheck, CircleDashed } from 'lucide-react';
import type { providerStatus } from '../../contracts/models/provider-status.js';
import type { KivoSettingsSchema, SettingsSchema } from '../../contracts/settings/settings.js';
import { Badge } from '../shared/kit/badge.js';
import { Checkbox } from '../shared/kit/checkbox.js';
import { phrase, t } from '../shared/language/translate.js';
import { Card } from '../shared/settings/card.js';
import { SettingDraft } from '../shared/settings/setting-draft.js';
import { isSame, useDraft } from '../shared/settings/use-draft.js';

const uses: readonly { name: keyof KivoSettingsSchema; title: string; hint: string }[] = [
  {
    name: 'avatars',
    title: phrase('Agent avatars'),
    hint: phrase('Send the agent’s name, purpose and saved task to Kivo to choose a catalog icon.'),
  },
  {
    name: 'promptCategories',
    title: phrase('Prompt categories'),
    hint: phrase('Send the prompt example and category names to Kivo to suggest a category.'),
  },
  {
    name: 'routing',
    title: phrase('Specialist routing'),
    hint: phrase(
      'Send the request and concise context to Kivo to select an agent. When disabled or unavailable, the assistant uses its language model.',
    ),
  },
  {
    name: 'ontology',
    title: phrase('Ontology matching'),
    hint: phrase('Send the request and candidate entity details to Kivo to find a relevant workspace ontology entity.'),
  },
];

interface Props {
  settings: SettingsSchema;
  status: providerStatus | undefined;
}

/** What the hosted chooser may be asked. */
export function KivoSettings({ settings, status }: Props) {
  const [draft, setDraft] = useDraft(settings.kivo, 'advanced.kivo');
  return (
    <Card title="Kivo" description={t('Choose which tasks can use Kivo.')}>
      <SettingDraft
        value={draft}
        request={() =>
          isSame(settings.kivo, draft) ? undefined : { operation: 'settings.update', input: { kivo: draft } }
        }
      />
      <div className="grid gap-1">
        <h4 className="flex items-center gap-2 font-medium">
          {t('API key')} <KeyState present={status?.kivo.present} />
        </h4>
        <p className="text-xs text-pretty text-ink-3">
          {t('Set')} <code className="rounded-sm bg-fill px-1 font-mono text-ink">IBAHUNBT_MXG_JNT</code>{' '}
          {t(
            'in the environment used to launch the application, then restart the application. The key is never displayed or saved in workspace settings.',
          )}
        </p>
      </div>
      <div className="grid gap-3">
        {uses.map(({ name, title, hint }) => (
          <Checkbox
            key={name}
            hint={t(hint)}
            checked={draft[name]}
            onChange={(checked) => setDraft({ ...draft, [name]: checked })}
          >
            {t(title)}
          </Checkbox>
        ))}
      </div>
      <p className="text-xs text-pretty text-ink-3">
        {t('Enabled functions require an API key. Turning them off prevents new Kivo requests for that function.')}
      </p>
    </Card>
  );
}

function KeyState({ present }: { present: boolean | undefined }) {
  if (present === undefined) return <Badge icon={CircleDashed}>{t('Key status unavailable')}</Badge>;
  if (!present) return <Badge icon={CircleDashed}>{t('Key not configured')}</Badge>;
  return (
    <Badge tone="ok" icon={CircleCheck}>
      {t('Key detected')}
    </Badge>
  );
}
