import type { ExecutionRecordSchema } from '../../../contracts/executions/execution-record.js';
import { type Bridge, HostRefusal } from '../../shared/bridge.js';
import type { Tell } from './evidence.js';
import { pause } from './in-time.js';
import { type Progress, readExecutionEvidence } from './read-evidence.js';
import { ReadingLog } from './reading-log.js';

const EVERY_MS = 5_000;
const CONFLICT_MS = 1_500;
const MAX_CONFLICTS = 3;
const PROGRESS_MS = 100;

/**
 * Reads the record of an execution, again and again as long as that runs. A record is shown only after the agent's log
 * says so. Gives false when there is nothing more to hope for.
 */
export async function followRecord(
  api: Bridge,
  execution: { agentId: string; executionId: string },
  signal: AbortSignal,
  tell: Tell,
): Promise<boolean> {
  const log = new ReadingLog(api, execution, (logPath) => tell({ logPath }));
  const started = log.note('started');
  let isReading = true;
  signal.addEventListener('abort', () => {
    if (isReading) log.note('cancelled', 'Analyse view closed while evidence was loading.').catch(() => {});
  });
  let told = 0;
  const onProgress = (progress: Progress) => {
    const now = Date.now();
    if (now - told < PROGRESS_MS) return; // to draw every page would take longer than to read them
    told = now;
    tell({ progress });
  };
  let shown = false;
  for (let conflicts = 0; ; ) {
    try {
      isReading = true;
      await started;
      const { executionId } = execution;
      const evidence = await readExecutionEvidence(api, executionId, 'record', signal, onProgress);
      await log.note('loaded');
      signal.throwIfAborted();
      isReading = false;
      const record = evidence as ExecutionRecordSchema;
      tell({ record, error: undefined, loading: false });
      if (record.outcome.status !== 'running') return true;
      shown = true;
      conflicts = 0;
      await pause(EVERY_MS, signal);
    } catch (failure) {
      if (signal.aborted) return false;
      tell({ loading: false });
      if (isConflict(failure) && conflicts < MAX_CONFLICTS) {
        conflicts++;
        await pause(CONFLICT_MS, signal).catch(() => {}); // the next read finds that it has ended
        continue;
      }
      isReading = false;
      const { message } = failure as Error;
      await log.note('failed', message || 'Could not read execution.').catch(() => {});
      tell({ error: message, ...(!shown && { record: undefined }) });
      return false;
    }
  }
}

/** The record has changed between two pages. */
const isConflict = (failure: unknown) => failure instanceof HostRefusal && failure.failure.code === 'AGENT_CONFLICT';
