import { autoSeedSkills } from './operators/auto-seed-skills.js';
import { fixHallucinations } from './operators/fix-hallucinations.js';
import { sanityCheck } from './operators/sanity-check.js';
import { curateSkills } from './operators/skill-curator.js';
import { writeEpisodicMemory } from './operators/write-episodic-memory.js';
import type { Changes, Family, Scope } from './scope.js';
import type { StepContext } from './signals.js';

interface Operator {
  /** The operator can run where it may change one of these. */
  readonly WRITES: readonly Family[];
  readonly apply: (context: StepContext, scope: Scope) => Changes;
}

/** Each operator changes the texts that the step works on, and tells how much. */
export const OPERATORS = {
  FixHallucinations: { WRITES: ['skills', 'memory'], apply: fixHallucinations },
  AutoSeedSkills: { WRITES: ['skills'], apply: autoSeedSkills },
  /** The diagnosis has no model of its own. */
  LLMBashEvolve: {
    WRITES: ['prompts', 'skills', 'memory', 'tools'],
    apply: () => ({ count: 0, details: { skipped: true, reason: 'deterministic_mode' } }),
  },
  SanityCheck: { WRITES: ['prompts', 'skills'], apply: sanityCheck },
  WriteEpisodicMemory: { WRITES: ['memory'], apply: writeEpisodicMemory },
  SkillCurator: { WRITES: ['skills'], apply: curateSkills },
} as const satisfies Record<string, Operator>;

export type OperatorName = keyof typeof OPERATORS;
