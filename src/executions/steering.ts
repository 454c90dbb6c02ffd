import { conflict } from '../contracts/agents/refusals.js';
import type { ExecutionEvent } from '../contracts/executions/execution-event.js';
import type { ExecutionMessageSchema, MessageReceiptSchema } from '../contracts/executions/execution-message.js';
import { Refusal } from '../contracts/operation.js';
import type { Execution } from './execution.js';
import { appendAnalysisTrace } from './records/analysis-trace.js';
import type { WorkerPool } from './workers/worker-pool.js';

const MAX_MESSAGES = 32;
const final: ReadonlySet<MessageReceiptSchema['status']> = new Set(['delivered', 'rejected', 'cancelled']);

/** What the user adds to a running execution, and what became of it. */
export class Steering {
  constructor(
    private readonly workers: WorkerPool,
    private readonly publish: (event: ExecutionEvent) => void,
  ) {}

  submit(execution: Execution, message: ExecutionMessageSchema): MessageReceiptSchema {
    const { messageId, mode, text } = message;
    const known = execution.messages.get(messageId);
    if (known) {
      if (known.input.text === text && known.input.mode === mode) return { ...known.receipt };
      throw new Refusal('INVALID_REQUEST', 'This message ID already belongs to different input.');
    }
    if (!execution.isWorking) {
      throw conflict('This execution is no longer accepting messages. Send a new message after it stops.');
    }
    if (execution.messages.size >= MAX_MESSAGES) {
      throw conflict('This execution has reached its 32-message limit. Wait for it to finish.');
    }
    if (!this.workers.has(execution.target.id)) throw new Refusal('RUNTIME_UNAVAILABLE');

    const receipt: MessageReceiptSchema = { executionId: execution.id, messageId, mode, status: 'pending' };
    execution.messages.set(messageId, { input: { ...message }, receipt });
    if (this.workers.send(execution.target.id, { type: 'input', ...message })) {
      execution.unheard.push(text);
      execution.evidence?.keepWords();
    } else this.note(execution, { ...receipt, status: 'rejected' });
    return { ...receipt };
  }

  /** Takes over a new status. A final one never changes. */
  note(execution: Execution, { messageId, status }: MessageReceiptSchema): void {
    const message = execution.messages.get(messageId);
    if (!message || final.has(message.receipt.status)) return;
    message.receipt.status = status;
    const receipt = { ...message.receipt };
    const evidence = { ...receipt, text: message.input.text };
    appendAnalysisTrace(execution.analysis, execution.trace('runtime', 'Conversation input', evidence));
    execution.evidence?.checkpoint();
    this.publish({ type: 'input', executionId: execution.id, receipt });
  }

  /** What has not reached the agent by the end never will. */
  cancelOpen(execution: Execution): void {
    for (const { receipt } of execution.messages.values()) this.note(execution, { ...receipt, status: 'cancelled' });
  }
}
