import { setTimeout as wait } from 'node:timers/promises';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { CoalescedTask } from '../../kernel/coalesced-task.js';
import { storageFault } from '../../kernel/storage-fault.js';
import type { Execution } from '../execution.js';
import { type ExecutionState, recordOf } from '../execution-view.js';
import type { ExecutionRecords } from './execution-records.js';

export type EvidenceStore = Pick<ExecutionRecords, 'prepare' | 'save' | 'keepWords' | 'sessionRecovery' | 'secretsOf'>;

/** Each save writes the whole record, which grows: a hundredth of the time may go into it, and a quick disk is no reason. */
const PAUSE_FACTOR = 100;
const SHORTEST_PAUSE_MS = 1_000;
const LONGEST_PAUSE_MS = 5_000;

/** Keeps the record of one execution up to date on disk. */
export class ExecutionEvidence {
  persistence: 'pending' | 'saved' | 'failed' = 'pending';
  /** What the execution was told is on disk. No model works before that. */
  snapshotReady = false;
  /** Some of the evidence could not be saved, so the execution cannot succeed any more. */
  incomplete = false;
  /** What the user can do about evidence that could not be saved, if anything. */
  fault = '';
  /** Resolves when nothing can lose any more what the user has said so far. */
  wordsKept: Promise<void> = Promise.resolve();
  readonly #saves: CoalescedTask;
  #pauseMs = 0;

  constructor(
    private readonly store: EvidenceStore,
    private readonly execution: Execution,
    private readonly context: AgentContext,
    /** Called when the execution must not go on, since what it does can no longer be recorded. */
    private readonly onLoss: () => void,
  ) {
    this.#saves = new CoalescedTask(
      () => this.#save(),
      (hurry) => this.#pause(hurry),
    );
  }

  /** Fails when the execution must not begin. */
  prepare(): Promise<void> {
    const prepared = this.#prepare();
    this.wordsKept = prepared.catch(() => {}); // told to whoever starts the execution
    return prepared;
  }

  async #prepare(): Promise<void> {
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

  /**
   * Saves the present state soon, and at once when it is `urgent`: what the user would miss after a crash. States that come
   * while another is being written share one save.
   */
  checkpoint({ urgent = false } = {}): void {
    if (!this.snapshotReady || !this.execution.isOpen) return;
    if (urgent) this.#saves.hurry();
    this.execution.pending.add(this.#saves.request()).catch((error) => {
      console.error(`Evidence of execution ${this.execution.id} could not be saved:`, error);
      this.lose(error);
      this.onLoss();
    });
  }

  lose(error: unknown): void {
    this.incomplete = true;
    this.#blame(error);
  }

  #blame(error: unknown): void {
    this.fault ||= storageFault(error) ?? '';
  }

  /** The user has said more. */
  keepWords(): void {
    const { store, execution, context } = this;
    const kept = execution.pending.add(store.keepWords(context, execution.id, execution.unheard));
    this.wordsKept = kept.catch((error) =>
      console.error(`What was said to execution ${execution.id} could not be kept:`, error),
    );
  }

  /** The run ends and waits for what is still to be saved. */
  hurry(): void {
    this.#saves.hurry();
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
    const { store, execution, context } = this;
    this.persistence = 'saved'; // the record says so of itself
    try {
      await store.save(context.id, () => recordOf(execution, state));
      if (execution.unheard.length === 0) await store.keepWords(context, execution.id, []);
      return true;
    } catch (error) {
      console.error(`The final record of execution ${execution.id} could not be saved:`, error);
      this.persistence = 'failed';
      this.#blame(error);
      return false;
    }
  }

  /** What must not appear in the evidence. */
  secrets(): string[] {
    return this.store.secretsOf(this.context);
  }

  async #save(): Promise<void> {
    const begun = performance.now();
    await this.store.save(this.context.id, () => recordOf(this.execution));
    const pauseMs = PAUSE_FACTOR * (performance.now() - begun);
    this.#pauseMs = Math.min(Math.max(pauseMs, SHORTEST_PAUSE_MS), LONGEST_PAUSE_MS);
  }

  /** During a pause, the agent's files are free for its tools, and the host for everybody else. */
  async #pause(signal: AbortSignal): Promise<void> {
    if (!this.execution.isOpen) return;
    await wait(this.#pauseMs, undefined, { signal, ref: false }).catch(() => {}); // somebody is in a hurry
  }
}
