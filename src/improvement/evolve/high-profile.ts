import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { RegimeTagSchema } from '../../contracts/improvement/diagnosis.js';
import type { EvolveObservationSchema } from '../../contracts/improvement/observation.js';
import type { LightweightScoreboardReportSchema } from '../../contracts/improvement/scoreboard.js';

/** All that the model is told of an agent that it is to improve. */
export interface HighProfileEvolveInput {
  readonly agent: Pick<AgentRecordSchema, 'id' | 'name' | 'ownership' | 'purpose' | 'defaultTask'>;
  /** What the user wants, in words. */
  readonly request: string | undefined;
  /** The user asked for advice only. */
  readonly reviewOnly: boolean;
  readonly prompt: string;
  readonly skills: readonly EvolveSkill[];
  readonly observations: readonly EvolveObservationSchema[];
  readonly signals: Readonly<Record<string, unknown>>;
  readonly regime: RegimeTagSchema;
  readonly scoreboardBefore: LightweightScoreboardReportSchema;
}

export interface EvolveSkill {
  readonly name: string;
  readonly description: string;
  readonly content: string;
  /** The skill comes with the agent, and nobody edits it. */
  readonly protected: boolean;
}

/** What the model has answered. Texts and names are as it wrote them. */
export interface HighProfileAnswer {
  readonly reviewSummary: string;
  readonly reviewOnly: boolean;
  /** Null when the instructions stay as they are. */
  readonly updatedAgentsMd: string | null;
  /** New texts by the names of their skills. */
  readonly writeSkills?: Readonly<Record<string, unknown>>;
  readonly deleteSkills?: readonly string[];
}

export interface HighProfileEvolveResult extends HighProfileAnswer {
  /** Provider and model. */
  readonly modelLabel: string;
}

/** Undefined when no model has answered. */
export type HighProfileEvolve = (input: HighProfileEvolveInput) => Promise<HighProfileEvolveResult | undefined>;
