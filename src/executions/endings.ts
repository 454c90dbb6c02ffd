import type { ExecutionEvent } from '../contracts/executions/execution-event.js';
import { failureText } from '../contracts/executions/failure-text.js';
import type { Ending, Execution } from './execution.js';
import type { Executions } from './executions.js';
import type { ExecutionEvidence } from './records/execution-evidence.js';
import { withCreationRecovery } from './records/recovery-summary.js';
import type { Steering } from './steering.js';
import type { WorkerPool } from './workers/worker-pool.js';

/** How long a worker may take to stop by itself. */
const CANCEL_GRACE_MS = 5_000;

export const failed = (code: NonNullable<Ending['failure']>['code'], message = ''): Ending => ({
  status: 'failed',
  failure: { code, message },
});

/** Stops executions, and ends each exactly once. */
export class Endings {
  constructor(
    private readonly executions: Executions,
    private readonly workers: WorkerPool,
    private readonly steering: Steering,
    private readonly publish: (event: ExecutionEvent) => void,
    /** Told of every execution that has ended. */
    private readonly onEnd: (execution: Execution) => void = () => {},
  ) {}

  /** Tells the worker to stop, and ends the execution without it when it does not answer. The first reason counts. */
  stop(execution: Execution, reason: NonNullable<Execution['stopping']>): void {
    if (!execution.isWorking) return;
    execution.stopping = reason;
    if (reason === 'cancelled') execution.progress = 'Stopping…';
    abortCalls(execution);
    this.workers.send(execution.target.id, { type: 'abort', executionId: execution.id });
    execution.after(CANCEL_GRACE_MS, () => {
      if (!execution.isOpen) return;
      this.workers.drop(execution.target.id);
      this.finish(execution, stopped(execution));
    });
  }

  /** Only the first call counts. */
  finish(execution: Execution, ending: Ending): void {
    if (!execution.isOpen) return;
    execution.ending = true;
    this.steering.cancelOpen(execution);
    abortCalls(execution);
    this.#complete(execution, ending).catch((error) =>
      console.error(`Execution ${execution.id} could not be ended:`, error),
    );
  }

  async #complete(execution: Execution, ending: Ending): Promise<void> {
    const { evidence, target } = execution;
    evidence?.hurry();
    await execution.pending.settled();
    execution.clearTimers();

    let end = verdict(execution, ending);
    if (target.id === 'create-agent' && end.status !== 'succeeded') end = this.#tellWhatWasDone(execution, end);
    const state = { ...end, endedMs: Date.now(), durationMs: execution.elapsedMs, progress: '' };
    const isLost = evidence && !(await evidence.close(state)) && !evidence.incomplete;
    Object.assign(execution, state, isLost && unsaved(evidence, NOT_CLOSED));
    this.executions.release(execution);
    if (execution.agentContext?.ephemeral) this.workers.drop(target.id);
    else this.workers.rest(target.id);
    execution.complete();
    this.publish(terminalEvent(execution));
    this.onEnd(execution);
  }

  /** An unfinished creation of an agent may have changed something already. */
  #tellWhatWasDone(execution: Execution, end: Ending): Ending {
    const { text, truncated, summary } = withCreationRecovery(
      execution.text,
      execution.tools,
      execution.toolsTruncated,
    );
    execution.text = text;
    execution.truncated ||= truncated;
    this.publish({ type: 'text', executionId: execution.id, delta: `\n\n${summary}` });
    return end.failure?.code === 'EXECUTION_TIMEOUT' ? failed('EXECUTION_TIMEOUT', CREATION_TIMED_OUT) : end;
  }

  /** Leaves an execution as it is, for the end of the process. */
  abandon(execution: Execution): void {
    execution.ending = true;
    abortCalls(execution);
    execution.clearTimers();
  }
}

export const NOT_PREPARED = 'Could not prepare execution evidence. No model work was started.';
const INCOMPLETE =
  'Execution evidence could not be fully saved. Effects may have occurred; inspect working files and outputs before retrying.';
const NOT_CLOSED = 'Final execution evidence could not be saved. Inspect effects before retrying.';
const CREATION_TIMED_OUT =
  'The creation conversation timed out. Changes or trial results may already be saved. Review the recovery summary and current state before retrying.';

const unsaved = ({ fault }: ExecutionEvidence, message: string): Ending =>
  failed('AGENT_STORAGE_FAILED', fault ? `${message} ${fault}` : message);

function abortCalls({ calls }: Execution): void {
  for (const call of calls) call.abort();
}

/** The end of an execution that was told to stop. */
export const stopped = ({ stopping }: Execution): Ending =>
  stopping === 'time-limit' ? failed('EXECUTION_TIMEOUT') : { status: 'cancelled', failure: null };

/** Nothing succeeds whose evidence has gaps, or whose last result did not arrive. */
function verdict({ evidence, outputFailure }: Execution, ending: Ending): Ending {
  if (evidence?.incomplete) return unsaved(evidence, evidence.snapshotReady ? INCOMPLETE : NOT_PREPARED);
  if (ending.status === 'succeeded' && outputFailure) return { status: 'failed', failure: outputFailure };
  return ending;
}

function terminalEvent({ id: executionId, target, status, failure }: Execution): ExecutionEvent {
  if (status === 'succeeded') return { type: 'completed', executionId };
  if (status === 'cancelled') return { type: 'cancelled', executionId };
  const { code = 'EXECUTION_FAILED' } = failure ?? {};
  return { type: 'failed', executionId, code, message: failureText({ target, failure }) };
}
