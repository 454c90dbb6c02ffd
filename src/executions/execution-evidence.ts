import { setTimeout as wait } from 'node:timers/promises';
import type { AgentContext } from '../contracts/agents/agent-context.js';
import { CoalescedTask } from '../kernel/coalesced-task.js';
import type { Execution } from './execution.js';
import type { ExecutionRecords } from './execution-records.js';
import { type ExecutionState, recordOf } from './execution-view.js';

export type EvidenceStore = Pick<ExecutionRecords, 'prepare' | 'save' | 'sessionRecovery' | 'secretsOf'>;

/** Between two saves the agent's files are free for its tools, and the host for everybody else. */
const SAVE_PAUSE_MS = 200;

/** Keeps the record of one execution up to date on disk. */
export class ExecutionEvidence {
  persistence: 'pending' | 'saved' | 'failed' = 'pending';
  /** What the execution was told is on disk. No model works before that. */
  snapshotReady = false;
  /** Some of it could not be saved, so the execution cannot succeed any more. */
  incomplete = false;
  readonly #saves: CoalescedTask;
  readonly #ending = new AbortController();

  constructor(
    private readonly store: EvidenceStore,
    private readonly execution: Execution,
    private readonly context: AgentContext,
    /** Called when the execution must not go on, since what it does can no longer be recorded. */
    private readonly onLoss: () => void,
  ) {
    const { signal } = this.#ending;
    this.#saves = new CoalescedTask(
      () => store.save(context.id, () => recordOf(execution)),
      () => wait(SAVE_PAUSE_MS, undefined, { signal, ref: false }).catch(() => {}), // the run ends: no time to lose
    );
  }

  async prepare(): Promise<void> {
    const { store, execution, context } = this;
    const note = await store.sessionRecovery(context);
    if (note !== null) {
      execution.analysis.events.push(
        execution.trace('context', 'History restoration failed; started a new session', note),
      );
    }
    await store.prepare(recordOf(execution), context, execution.prompt);
    this.snapshotReady = true;
    this.persistence = 'saved';
  }

  /** Saves the present state soon. States that come while another is being written share one save. */
  checkpoint(): void {
    if (!this.snapshotReady || !this.execution.isOpen) return;
    this.execution.pending.add(this.#saves.request()).catch((error) => {
      console.error(`Evidence of execution ${this.execution.id} could not be saved:`, error);
      this.incomplete = true;
      this.onLoss();
    });
  }

  /** The run ends and waits for what is still to be saved. */
  hurry(): void {
    this.#ending.abort();
  }

  /** Saves what came in, even after the end. */
  async amend(): Promise<void> {
    if (this.execution.isOpen) return this.checkpoint();
    await this.execution.done;
    try {
      await this.#saves.request();
    } catch (error) {
      this.persistence = 'failed';
      throw error;
    }
  }

  /** Writes the last record of the run. Gives whether it is on disk. */
  async close(state: ExecutionState): Promise<boolean> {
    this.persistence = 'saved'; // the record says so of itself
    try {
      await this.store.save(this.context.id, () => recordOf(this.execution, state));
      return true;
    } catch (error) {
      console.error(`The final record of execution ${this.execution.id} could not be saved:`, error);
      this.persistence = 'failed';
      return false;
    }
  }

  /** What must not appear in the evidence. */
  secrets(): string[] {
    return this.store.secretsOf(this.context);
  }
}
