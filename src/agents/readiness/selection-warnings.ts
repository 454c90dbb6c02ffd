import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { toolsWithSkill } from '../../contracts/agents/resource-selection.js';
import { isFolder } from '../../kernel/make-folder.js';
import type { PiPlugins, SkillLibrary } from '../resources/global-resources.js';

/** What of the agent's selection does not reach it, a sentence each. */
export async function resourceSelectionWarnings(
  { resourceSelection: selection, bundledSkills }: Pick<AgentRecordSchema, 'resourceSelection' | 'bundledSkills'>,
  library: SkillLibrary,
  plugins: PiPlugins,
): Promise<string[]> {
  if (!selection) return [];
  const warnings: string[] = [];
  for (const skill of selection.bundledSkills ?? bundledSkills) {
    const own = toolsWithSkill([], skill, true);
    // Agents that are older than these tools have the skill alone.
    if (own.length > 0 && !own.some((tool) => selection.tools.includes(tool))) {
      warnings.push(
        `The tools of the skill ${skill} are switched off. Switch them on in the Agent's settings, "Tools and permissions", or take the skill away.`,
      );
    }
  }
  for (const { id, version, enabled, files } of await library.transfer(selection)) {
    if (!files) warnings.push(`Library skill ${id}@${version.slice(0, 12)} is unavailable and was not loaded.`);
    else if (!enabled) warnings.push(`Library skill ${id} is globally disabled and was not loaded.`);
  }
  if (selection.disabledSkills?.length) {
    warnings.push(
      `Skills disabled for this execution: ${selection.disabledSkills.join(', ')}. Earlier instructions may remain in history; do not load the disabled files. Start a new chat for clean context if needed.`,
    );
  }
  const inventory = selection.plugins.length > 0 ? await plugins.inventory() : [];
  for (const id of selection.plugins) {
    const plugin = inventory.find((installed) => installed.id === id);
    if (!plugin || !(await isFolder(plugin.path))) {
      warnings.push(
        `Tool package ${id} was removed or its files are unavailable; its tools and skills were not loaded.`,
      );
    } else if (!plugin.enabled) {
      warnings.push(`Tool package ${id} is globally disabled; its tools and skills were not loaded.`);
    }
  }
  return warnings;
}
