import { AsyncLocalStorage } from 'node:async_hooks';
import { isOperationId } from '../contracts/catalogue.js';
import { OperationEffectSchema } from '../contracts/executions/tool-evidence.js';
import type { WorkerEventOf } from '../contracts/executions/worker-messages.js';
import { type Envelope, failure } from '../contracts/failure.js';
import { registry } from '../contracts/families.js';
import type { Execution } from './execution.js';
import type { WorkerPool } from './workers/worker-pool.js';

export type OperationRequest = WorkerEventOf<'operation_request'>['request'];

/** Answers what a running agent asks of the application. */
export type OperationInvoker = (
  request: OperationRequest,
  execution: Execution,
  callId: string,
  signal: AbortSignal,
) => Promise<Envelope>;

/** The call of a running agent on whose behalf code runs. */
const currentCall = new AsyncLocalStorage<AbortSignal>();

/**
 * Resolves when the agent that asked for the present work is stopped itself. Its end waits for its calls, so a call that
 * waits for the end of an execution must not wait longer than this. Without such an agent it never resolves.
 */
export const callerStopped = (): Promise<void> =>
  new Promise((resolve) => {
    const signal = currentCall.getStore();
    if (signal?.aborted) resolve();
    else signal?.addEventListener('abort', () => resolve(), { once: true });
  });

/** Relays the operations that agents ask for. Each request gets exactly one answer. */
export class OperationCalls {
  constructor(
    private readonly workers: WorkerPool,
    private readonly invoker: OperationInvoker | undefined,
  ) {}

  async answer(execution: Execution, { callId, request }: WorkerEventOf<'operation_request'>): Promise<void> {
    const result = await this.#invoke(execution, callId, request);
    const tool = execution.tools.find((entry) => entry.callId === callId);
    if (tool) {
      tool.operationSucceeded = result.ok;
      if (!result.ok) tool.operationError = result.error.code;
      const effect = operationEffect(request.operation, result);
      if (effect) tool.effect = effect;
      execution.evidence?.checkpoint({ urgent: effect !== undefined });
    }
    this.workers.send(execution.target.id, {
      type: 'operation_result',
      executionId: execution.id,
      callId,
      result,
    });
  }

  async #invoke(execution: Execution, callId: string, request: OperationRequest): Promise<Envelope> {
    const { invoker } = this;
    if (!invoker || !execution.isWorking) return failure('RUNTIME_UNAVAILABLE', request.operation);
    const call = new AbortController();
    execution.calls.add(call);
    try {
      return await currentCall.run(call.signal, () => invoker(request, execution, callId, call.signal));
    } catch (error) {
      console.error(`${request.operation} failed for ${execution.target.id}:`, error);
      return failure('INTERNAL_ERROR', request.operation);
    } finally {
      execution.calls.delete(call);
    }
  }
}

/** What an operation of a running agent changed or looked at, when its answer tells. */
export function operationEffect(operation: string, result: Envelope): OperationEffectSchema | undefined {
  if (!result.ok || !isOperationId(operation)) return undefined;
  const effect = registry.operations.get(operation)?.effect?.(result.data as never); // it has passed the contract
  return OperationEffectSchema.safeParse(effect).data;
}
