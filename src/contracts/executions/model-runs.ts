import type { AgentContext } from '../agents/agent-context.js';
import type { ChatImageSchema } from './attachments.js';
import type { ChatTargetSchema } from './execution.js';
import type { ExecutionOutcomeSchema } from './execution-outcome.js';

/** A model as it is asked, with the tier for which the user has chosen it. */
export type EffectiveProfile = ExecutionOutcomeSchema['effective'];

/** Something that the application itself asks a model. */
interface ModelRun {
  readonly target: ChatTargetSchema;
  readonly prompt: string;
  readonly profile: EffectiveProfile;
  readonly images?: readonly ChatImageSchema[];
  /** A run without a context has no tools. */
  readonly context?: AgentContext;
  /** How much of the answer is kept. */
  readonly maxTextBytes?: number;
  readonly timeoutMs?: number;
}

/** The executions, as far as those need them who ask a model for the application. */
export interface ModelRuns {
  /** Runs to the end, whatever that is. */
  run(request: ModelRun): Promise<{ readonly outcome: ExecutionOutcomeSchema; readonly text: string }>;
  /** Stops what the target does, and ends its worker, which would wait for more. */
  cancelTarget(targetId: string): Promise<void>;
  /** Forgets a target that has ended, with its worker and all that it did. */
  removeTarget(targetId: string): void;
}
