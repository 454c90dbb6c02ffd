import type { ExecutionOutcomeSchema } from '../contracts/execution-outcome.js';
import { fileStamp } from '../kernel/regular-file.js';
import { SerialQueue } from '../kernel/serial-queue.js';
import { type AgentFolder, executionIds, readRecord, recordPath } from './record-file.js';

export interface RecordSummary {
  /** Undefined when there is no record, or none that can be read. */
  readonly outcome?: Pick<ExecutionOutcomeSchema, 'id' | 'target' | 'status' | 'startedAt' | 'endedAt' | 'sessionId'>;
}
interface Known extends RecordSummary {
  readonly stamp: string | undefined;
}

/** All executions of an agent in short. A record that has not changed is not read again. */
export class RecordSummaries {
  readonly #known = new Map<string, ReadonlyMap<string, Known>>();
  /** Records can be large, and many agents are asked at once. */
  readonly #reading = new SerialQueue();

  async of(agent: AgentFolder): Promise<RecordSummary[]> {
    const ids = await executionIds(agent);
    const stamps = await Promise.all(ids.map((id) => fileStamp(recordPath(agent, id)).catch(() => undefined)));
    const known = this.#known.get(agent.directory);
    const current = new Map<string, Known>();
    for (const [index, id] of ids.entries()) {
      const stamp = stamps[index];
      const before = known?.get(id);
      const read = async () => ({ stamp, ...(await summaryOf(agent, id)) });
      current.set(id, before && before.stamp === stamp ? before : await this.#reading.run(read));
    }
    this.#known.set(agent.directory, current);
    return [...current.values()];
  }
}

async function summaryOf(agent: AgentFolder, executionId: string): Promise<RecordSummary> {
  const record = await readRecord(agent, executionId).catch(() => undefined); // `find` tells what is wrong with it
  if (!record) return {};
  const { id, target, status, startedAt, endedAt, sessionId } = record.outcome;
  return { outcome: { id, target, status, startedAt, endedAt, sessionId } };
}
