import type { AgentRecordSchema } from '../../../contracts/agents/agent.js';
import type { Bridge } from '../../shared/bridge.js';
import { t } from '../../shared/language/translate.js';
import { ScreenNavigationContext } from '../../shared/screen-navigation.js';
import { SettingsDraft } from '../../shared/settings/settings-draft.js';
import { AgentInputs } from '../settings/agent-inputs.js';
import { AccountChoices } from '../settings/resources/account-choices.js';
import { ResourceDraft } from '../settings/resources/resource-draft.js';
import { SkillChoices } from '../settings/resources/skill-choices.js';
import { ToolChoices } from '../settings/resources/tool-choices.js';
import { useResourceChoices } from '../settings/resources/use-resource-choices.js';

interface SectionProps {
  api: Bridge;
  agent: AgentRecordSchema;
}

interface Props extends SectionProps {
  mode: 'inputs' | 'resources';
  onDone: () => void;
  afterSave: () => Promise<void>;
}

/** The part of the agent's settings that mends an issue. It is left only by saving or cancelling. */
export const RepairSettings = ({ api, agent, mode, onDone, afterSave }: Props) => (
  <SettingsDraft
    api={api}
    title={t('Resource settings')}
    description={t('Changes are saved only when you choose Save.')}
    onDone={onDone}
    afterSave={afterSave}
  >
    <ScreenNavigationContext value={undefined}>
      {mode === 'inputs' ? <AgentInputs api={api} agent={agent} /> : <AgentResources api={api} agent={agent} />}
    </ScreenNavigationContext>
  </SettingsDraft>
);

function AgentResources({ api, agent }: SectionProps) {
  const choices = useResourceChoices(api, agent);
  return (
    <>
      <ResourceDraft choices={choices} />
      <ToolChoices choices={choices} />
      <SkillChoices choices={choices} skillPaths={[]} />
      <AccountChoices choices={choices} />
    </>
  );
}
