import type {
  ExecutionCancelSchema,
  ExecutionOutputSchema,
  ExecutionSelectSchema,
} from '../../contracts/executions/execution.js';
import type { ExecutionTextSchema } from '../../contracts/executions/execution-history.js';
import type { ExecutionMessageSchema, MessageReceiptSchema } from '../../contracts/executions/execution-message.js';
import type { ExecutionOutcomeSchema } from '../../contracts/executions/execution-outcome.js';
import { Refusal } from '../../contracts/operation.js';
import type { SettingsStore } from '../../settings/service.js';
import type { AgentRuntime } from '../agent-runtime.js';
import type { ExecutionRecords } from '../records/execution-records.js';
import { liveOutcome } from './live-outcome.js';

export interface FollowUpServices {
  readonly store: Pick<SettingsStore, 'workspace'>;
  readonly runtime: Pick<AgentRuntime, 'status' | 'output' | 'cancel' | 'submitMessage' | 'kept'>;
  readonly records: Pick<ExecutionRecords, 'find' | 'list' | 'output'>;
}

/**
 * Reads and steers executions of the selected workspace: in the runtime as long as that remembers them, in what they have
 * left behind afterwards.
 */
export class FollowUps {
  constructor(private readonly services: FollowUpServices) {}

  async status({ executionId }: ExecutionSelectSchema): Promise<ExecutionOutcomeSchema> {
    const live = this.#live(executionId);
    if (live) return live;
    if (executionId !== undefined) return this.#retained(executionId);
    const [latest] = (await this.services.records.list({ offset: 0 })).executions;
    if (!latest) throw new Refusal('EXECUTION_NOT_FOUND');
    return this.#retained(latest.id);
  }

  async output(request: ExecutionOutputSchema): Promise<ExecutionTextSchema> {
    const { runtime, records } = this.services;
    const isStored = request.cursor?.startsWith('stored:') ?? false; // a reading that began before a restart goes on
    if (!isStored && this.#live(request.executionId)) return runtime.output(request);
    return records.output(request).catch(refuseUnknown);
  }

  async message(message: ExecutionMessageSchema): Promise<MessageReceiptSchema> {
    if (!this.#live(message.executionId)) throw new Refusal('EXECUTION_NOT_FOUND');
    const receipt = this.services.runtime.submitMessage(message);
    await this.services.runtime.kept(message.executionId);
    return receipt;
  }

  async cancel({ executionId }: ExecutionCancelSchema): Promise<ExecutionOutcomeSchema> {
    return this.#live(executionId) ? this.services.runtime.cancel(executionId) : this.#retained(executionId);
  }

  /** Executions of another workspace stay out of sight. */
  #live(executionId: string | undefined): ExecutionOutcomeSchema | undefined {
    const outcome = liveOutcome(this.services.runtime, executionId);
    const here = this.services.store.workspace();
    return (outcome?.workspaceDirectory ?? here) === here ? outcome : undefined;
  }

  async #retained(executionId: string): Promise<ExecutionOutcomeSchema> {
    return (await this.services.records.find(executionId).catch(refuseUnknown)).outcome;
  }
}

function refuseUnknown(error: unknown): never {
  if (error instanceof Refusal && error.code === 'AGENT_NOT_FOUND') throw new Refusal('EXECUTION_NOT_FOUND');
  throw error;
}
