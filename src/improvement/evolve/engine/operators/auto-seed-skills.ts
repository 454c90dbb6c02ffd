import type { Changes, Scope } from '../scope.js';
import type { StepContext } from '../signals.js';
import { buildClaimTypeSkill } from './claim-type-skill.js';
import { ENTITY_VERIFICATION_SKILL, MULTI_REQ_SKILL } from './pattern-skills.js';

/** Adds skills against what goes wrong most. One that exists is never replaced. */
export function autoSeedSkills({ signals, workspace, settings }: StepContext, scope: Scope): Changes {
  const skills_added: string[] = [];
  if (scope.skills !== 'rw') return { count: 0, details: { skills_added } };
  const names = new Set(workspace.listSkills().map(({ name }) => name));
  const seed = (name: string, text: () => string) => {
    if (names.has(name)) return;
    workspace.writeSkill(name, text());
    names.add(name);
    skills_added.push(name);
  };

  const isFound = (pattern: string) => signals.PatternDetector?.names?.includes(pattern);
  if (isFound('multi_requirement_miss')) seed('multi-requirement-handler', () => MULTI_REQ_SKILL);
  if (isFound('wrong_entity_targeting')) seed('entity-verification', () => ENTITY_VERIFICATION_SKILL);

  const { weakest = [], by_type = {} } = signals.ClaimTypeAnalyzer ?? {};
  for (const [type, passRate] of weakest.slice(0, 2)) {
    if (passRate >= 0.5 || names.size >= settings.max_skills - 1) continue;
    seed(`${type}-handler`, () => buildClaimTypeSkill(type, by_type[type]?.examples ?? []));
  }
  return { count: skills_added.length, details: { skills_added } };
}
