import { cutText } from '../../../../kernel/text.js';
import type { Changes, Scope } from '../scope.js';
import type { StepContext } from '../signals.js';
import { skillText } from './skill-text.js';

/** Makes skills of what the agent has proposed with high confidence, as long as there is room. */
export function curateSkills({ signals, workspace, settings }: StepContext, scope: Scope): Changes {
  const skills_added: string[] = [];
  const { proposals = [] } = signals.ProposalReader ?? {};
  if (scope.skills !== 'rw' || proposals.length === 0)
    return { count: 0, details: { skills_added, skills_removed: [] } };
  const latest = new Map(proposals.map((proposal) => [proposal.name, proposal]));
  const names = new Set(workspace.listSkills().map(({ name }) => name));
  for (const { name, confidence } of proposals) {
    const accepted = latest.get(name);
    if (!accepted || name === '' || confidence !== 'HIGH' || names.has(name) || names.size >= settings.max_skills)
      continue;
    const description = cutText(accepted.description || cutText(accepted.content, { units: 100 }), { units: 150 });
    workspace.writeSkill(name, skillText(name, description, accepted.content));
    names.add(name);
    skills_added.push(name);
  }
  return { count: skills_added.length, details: { skills_added, skills_removed: [] } };
}
