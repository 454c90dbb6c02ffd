import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { ResourceSelectionSchema } from '../../contracts/agents/resource-selection.js';

/** The agents, of which some have selected the skill. */
export interface SkillUsers {
  list(): Promise<readonly AgentRecordSchema[]>;
  update(change: {
    readonly agentId: string;
    readonly expectedRevision: number;
    readonly patch: { readonly resourceSelection: ResourceSelectionSchema };
  }): Promise<unknown>;
}

/** Never fails: an agent that keeps the skill in its selection says in its next run that it is gone. */
export async function unassignSkill(skillId: string, agents: SkillUsers): Promise<void> {
  const unassign = async ({ id, revision, resourceSelection }: AgentRecordSchema) => {
    if (!resourceSelection?.skills.some((skill) => skill.id === skillId)) return;
    const skills = resourceSelection.skills.filter((skill) => skill.id !== skillId);
    const patch = { resourceSelection: { ...resourceSelection, skills } };
    await agents.update({ agentId: id, expectedRevision: revision, patch });
  };
  const told = (error: unknown) => console.error(`Skill ${skillId} is still selected after its removal:`, error);
  const all = await agents.list().catch((error) => {
    told(error);
    return [];
  });
  for (const agent of all) await unassign(agent).catch(told);
}

/** Undefined when nobody can say: then all versions count as selected. */
export async function selectedVersions(
  skillId: string | undefined,
  agents: Pick<SkillUsers, 'list'>,
): Promise<ReadonlySet<string> | undefined> {
  const all = await agents.list().catch(() => undefined);
  const selected = all?.flatMap(({ resourceSelection }) => resourceSelection?.skills ?? []);
  return selected && new Set(selected.flatMap(({ id, version }) => (id === skillId ? [version] : [])));
}
