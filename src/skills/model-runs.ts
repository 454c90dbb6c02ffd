import type { AgentContext } from '../contracts/agents/agent-context.js';
import type { ChatTargetSchema } from '../contracts/executions/execution.js';
import type { ExecutionOutcomeSchema } from '../contracts/executions/execution-outcome.js';

export type Profile = ExecutionOutcomeSchema['effective'];

/** The executions of the application, as far as skills need them. */
export interface ModelRuns {
  /** Runs to the end. Without a context it is a run of the application itself, which has no tools. */
  run(request: {
    readonly target: ChatTargetSchema;
    readonly prompt: string;
    readonly profile: Profile;
    readonly context?: AgentContext;
  }): Promise<{ readonly outcome: ExecutionOutcomeSchema; readonly text: string }>;
  /** Stops what the target does, and ends its worker. */
  cancelTarget(targetId: string): Promise<void>;
}
