/*
 * Offers the default and the model tiers as one choice and keeps it as a draft until it is saved.
 * The labels show the model behind each tier, taken from the current workspace settings.
 */
import type { AgentRecordSchema } from '../../../contracts/agents/agent.js';
import { modelTiers } from '../../../contracts/models/provider.js';
import { Field } from '../../shared/kit/field.js';
import { Select } from '../../shared/kit/select.js';
import { t } from '../../shared/language/translate.js';
import { Card } from '../../shared/settings/card.js';
import { SettingDraft } from '../../shared/settings/setting-draft.js';
import { useDraft } from '../../shared/settings/use-draft.js';
import { useSettings } from '../../shared/workspace.js';
import { agentChange } from './agent-change.js';

interface Props {
  agent: AgentRecordSchema;
  /** As the user knows it. */
  name: string;
}

/** With which of the three model profiles the agent works. */
export function ModelSettings({ agent, name }: Props) {
  const { modelProfiles, defaultTier } = useSettings();
  // An agent without a tier of its own follows the workspace default. The select needs a value for
  // that, so 'default' takes its place here and is turned back into null when the change is made.
  const saved = agent.tier ?? 'default';
  const [tier, setTier] = useDraft<typeof saved>(saved);
  // Without its own tier the agent gets the profile of defaultTier: if that is 'high', the hint
  // names the provider and model of 'high'.
  const { provider, model } = modelProfiles[agent.tier ?? defaultTier];
  return (
    <Card title={t('Model settings')}>
      <SettingDraft
        value={tier}
        request={() => (tier === saved ? undefined : agentChange(agent, { tier: tier === 'default' ? null : tier }))}
      />
      <Field label={t('Profile for {v0}', { v0: name })} hint={`${provider} · ${model}`}>
        <Select
          value={tier}
          onChange={setTier}
          choices={[
            { value: 'default', label: t('Default ({v0})', { v0: defaultTier }) },
            ...modelTiers.map((value) => ({ value, label: `${t(value)} · ${modelProfiles[value].model}` })),
          ]}
        />
      </Field>
    </Card>
  );
}
