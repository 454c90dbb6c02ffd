import type { ExecutionAuditSchema } from '../../../contracts/executions/inspection.js';
import { type Bridge, HostRefusal } from '../../shared/bridge.js';
import { inTime } from './in-time.js';

const WRITE_MS = 30_000;
const MAX_DETAIL_CHARS = 500;

type Reading = Pick<ExecutionAuditSchema, 'agentId' | 'executionId'>;

/** Notes in the agent's folder how one reading of its evidence goes. Each has a file of its own. */
export class ReadingLog {
  readonly #auditId = crypto.randomUUID();
  #last: Promise<void> = Promise.resolve();

  constructor(
    private readonly api: Bridge,
    private readonly reading: Reading,
    /** Gets the path of the file. */
    private readonly onSaved: (path: string) => void,
  ) {}

  /** One entry after the other, whatever became of the one before. It rejects with what the user is told. */
  note(phase: ExecutionAuditSchema['phase'], detail?: string): Promise<void> {
    const write = this.#last.then(() => this.#write(phase, detail?.slice(0, MAX_DETAIL_CHARS)));
    this.#last = write.catch(() => {});
    return write;
  }

  async #write(phase: ExecutionAuditSchema['phase'], detail: string | undefined): Promise<void> {
    const input = { ...this.reading, auditId: this.#auditId, phase, ...(detail && { detail }) };
    const answer = await inTime(WRITE_MS, this.api.invoke('execution.audit', input), 'Analyse log save timed out.');
    if (!answer.ok) throw new Error(`Analyse log could not be saved: ${new HostRefusal(answer.error).message}`);
    this.onSaved(answer.data.path);
  }
}
