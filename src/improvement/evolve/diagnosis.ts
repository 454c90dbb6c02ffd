import type { FeedbackCapabilitySchema } from '../../contracts/improvement/diagnosis.js';
import type { ImprovementEvolveSchema } from '../../contracts/improvement/evolution.js';
import type { EvolveObservationSchema } from '../../contracts/improvement/observation.js';
import type { LightweightScoreboardReportSchema } from '../../contracts/improvement/scoreboard.js';
import { definedFields } from '../../kernel/records.js';
import { hasClaims } from './engine/regime.js';
import { type StepResult, UnifiedEngine } from './engine/unified-engine.js';
import { computeLightweightScoreboard } from './scoreboard.js';
import type { Subject } from './subject.js';

type Observations = readonly EvolveObservationSchema[];

export interface Diagnosis extends StepResult {
  readonly scoreboardBefore: LightweightScoreboardReportSchema;
}

/** What the rules make of the agent. They work on a copy of its texts, which is dropped. */
export function diagnose(
  { workspace, skills, seedPrompt }: Subject,
  observations: Observations,
  { capability = {}, maxSkills, promptMaxChars, strictParity }: ImprovementEvolveSchema,
): Diagnosis {
  const engine = new UnifiedEngine(
    { ...capabilityOf(observations), ...definedFields(capability) },
    {
      protect_skills: skills.filter((skill) => skill.protected).map(({ name }) => name),
      max_skills: maxSkills,
      prompt_max_chars: Math.max(promptMaxChars, seedPrompt.length + 1_500),
      seed_prompt: seedPrompt,
      strict_parity: strictParity,
    },
  );
  const scoreboardBefore = computeLightweightScoreboard(workspace, observations);
  return { ...engine.step(workspace.clone(), observations), scoreboardBefore };
}

const capabilityOf = (observations: Observations): FeedbackCapabilitySchema => ({
  has_pass_fail: true,
  has_partial_score: true,
  has_per_claim: observations.some(hasClaims),
  has_per_test: false,
  solver_may_propose: observations.some(({ trajectory }) => Boolean(trajectory._skill_proposal)),
  judge_available: false,
});
