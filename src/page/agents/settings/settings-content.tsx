import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import { agentName } from '../../shared/avatar/agent-texts.js';
import type { Bridge } from '../../shared/bridge.js';
import { SettingsPanel } from '../../shared/settings/settings-navigation.js';
import { AgentImprovements } from '../improvement/agent-improvements.js';
import { AgentCoding } from './agent-coding.js';
import { AgentInputs } from './agent-inputs.js';
import { AgentOntology } from './agent-ontology.js';
import { AssignedSkills } from './assigned-skills.js';
import { GeneralSettings } from './general-settings.js';
import { ModelSettings } from './model-settings.js';
import type { AgentDetails } from './read-details.js';
import { isSkill } from './resource-details.js';
import { AccountChoices } from './resources/account-choices.js';
import { ResourceDraft } from './resources/resource-draft.js';
import { SkillChoices } from './resources/skill-choices.js';
import { ToolChoices } from './resources/tool-choices.js';
import { useResourceChoices } from './resources/use-resource-choices.js';
import { SavedFacts } from './saved-facts.js';
import { SavedTexts } from './saved-texts.js';
import { ToolStatus } from './tool-status.js';

interface Props {
  api: Bridge;
  row: AgentDirectoryRow;
  details: AgentDetails;
  /** Whether the menu of the agent offers to improve it. */
  canImprove: boolean;
  wantsAvatar: boolean;
  onWantAvatar: (wanted: boolean) => void;
}

export function SettingsContent({ api, row, details, canImprove, wantsAvatar, onWantAvatar }: Props) {
  const { agent, resources, instructions, tools } = details;
  const choices = useResourceChoices(api, agent);
  return (
    <>
      <ResourceDraft choices={choices} />
      <SettingsPanel category="general">
        <GeneralSettings row={row} agent={agent} wantsAvatar={wantsAvatar} onWantAvatar={onWantAvatar} />
      </SettingsPanel>
      <SettingsPanel category="instructions">
        <SavedTexts agent={agent} instructions={instructions} canImprove={canImprove} />
      </SettingsPanel>
      <SettingsPanel category="model">
        <ModelSettings agent={agent} name={agentName(row)} />
      </SettingsPanel>
      <SettingsPanel category="skills">
        <SkillChoices choices={choices} skillPaths={resources.filter(isSkill).map(({ path }) => path)} />
        <AssignedSkills api={api} agentId={agent.id} resources={resources} />
      </SettingsPanel>
      <SettingsPanel category="tools">
        <ToolChoices choices={choices} />
        <AgentInputs api={api} agent={agent} />
      </SettingsPanel>
      <SettingsPanel category="accounts">
        <AccountChoices choices={choices} />
      </SettingsPanel>
      <SettingsPanel category="advanced">
        <ToolStatus agent={agent} status={tools} />
        <AgentImprovements api={api} agent={agent} readOnly />
        <AgentOntology api={api} agent={agent} />
        <AgentCoding agent={agent} />
        <SavedFacts agent={agent} row={row} />
      </SettingsPanel>
    </>
  );
}
