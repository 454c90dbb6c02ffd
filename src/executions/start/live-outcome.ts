import type { ExecutionOutcomeSchema } from '../../contracts/executions/execution-outcome.js';
import { Refusal } from '../../contracts/operation.js';
import type { AgentRuntime } from '../agent-runtime.js';

/** An execution of this run of the application, or the latest; undefined when the runtime does not know it. */
export function liveOutcome(
  runtime: Pick<AgentRuntime, 'status'>,
  executionId?: string,
): ExecutionOutcomeSchema | undefined {
  try {
    return runtime.status(executionId);
  } catch (error) {
    if (error instanceof Refusal && error.code === 'EXECUTION_NOT_FOUND') return undefined;
    throw error;
  }
}
