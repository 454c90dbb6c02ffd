import type { ExecutionEvent } from '../../../contracts/executions/execution-event.js';
import type { ExecutionOutcomeSchema, HandoffSchema } from '../../../contracts/executions/execution-outcome.js';

/** What happens in a turn. The last event is "completed" or "cancelled"; a failure is thrown instead. */
export type ChatEvent =
  | Exclude<ExecutionEvent, { type: 'completed' | 'cancelled' | 'failed' }>
  /** The agent is at other work, such as a scheduled task, and gets the message when that is done. */
  | { type: 'waiting' }
  /** Comes before all other events but "waiting". */
  | { type: 'accepted'; outcome: ExecutionOutcomeSchema }
  /** All that the agent had written before the page joined its execution. */
  | { type: 'written'; executionId: string; text: string }
  /** The whole answer, which takes the place of what was streamed of it. */
  | { type: 'replace-text'; text: string }
  /** Another agent suits the request better. */
  | { type: 'suggestion'; agentId: string }
  /** The agent passes the request on. Comes right before "completed". */
  | { type: 'handoff'; handoff: HandoffSchema }
  | { type: 'completed' }
  | { type: 'cancelled' };
