import type { AgentSession } from '@ulmira/pi-runtime';
import type { ExecutionMessageSchema, MessageReceiptSchema } from '../contracts/executions/execution-message.js';
import { SerialQueue } from '../kernel/serial-queue.js';

interface Entry {
  readonly input: ExecutionMessageSchema;
  status: MessageReceiptSchema['status'];
  /** As the session queued it, which may differ from what the user wrote. */
  deliveryText?: string;
}

/** What the user says while an execution runs, from its arrival until the model reads it. */
export class ExecutionInputs {
  readonly #entries = new Map<string, Entry>();
  readonly #submissions = new SerialQueue();
  #handedOver: Entry | undefined;
  #isClosed = false;

  constructor(
    private readonly session: Pick<AgentSession, 'steer' | 'followUp' | 'clearQueue' | 'isStreaming'>,
    private readonly emit: (receipt: MessageReceiptSchema) => void,
  ) {}

  /** Tells by receipts what becomes of it. */
  submit(input: ExecutionMessageSchema): void {
    void this.#submissions.run(() => this.#handOver(input));
  }

  /** The session's queues have changed. During a hand-over the newest text is that of the input in hand. */
  queueUpdated(steering: readonly string[], followUp: readonly string[]): void {
    const entry = this.#handedOver;
    if (!entry || this.#isClosed) return;
    entry.deliveryText ??= (entry.input.mode === 'steer' ? steering : followUp).at(-1);
  }

  /** A user message has entered the conversation: gives what the user wrote, if it came from here. */
  delivered(text: string): string | undefined {
    const waiting = [...this.#entries.values()].filter(isWaiting);
    const ordered = [...waiting.filter(isSteering), ...waiting.filter((entry) => !isSteering(entry))];
    const entry = ordered.find(({ deliveryText, input }) => (deliveryText ?? input.text) === text);
    if (entry) this.#tell(entry, 'delivered');
    return entry?.input.text;
  }

  /** Nothing that is still waiting may reach the next execution. */
  async close(): Promise<void> {
    this.#isClosed = true;
    await this.#submissions.settled();
    this.session.clearQueue();
    for (const entry of this.#entries.values()) if (isWaiting(entry)) this.#tell(entry, 'cancelled');
  }

  async #handOver(input: ExecutionMessageSchema): Promise<void> {
    if (this.#entries.has(input.messageId)) return;
    const entry: Entry = { input, status: 'pending' };
    this.#entries.set(input.messageId, entry);
    if (!this.#isOpen) return this.#tell(entry, 'rejected');
    this.#handedOver = entry;
    try {
      const answer = await this.session[input.mode](input.text);
      if (entry.status !== 'pending') return; // the model has it already
      if (this.#isOpen) return this.#tell(entry, answer);
      this.session.clearQueue();
      this.#tell(entry, 'cancelled');
    } catch {
      this.#tell(entry, 'rejected'); // the receipt is the answer; nothing else went wrong
    } finally {
      this.#handedOver = undefined;
    }
  }

  get #isOpen(): boolean {
    return !this.#isClosed && this.session.isStreaming;
  }

  #tell(entry: Entry, status: Entry['status']): void {
    entry.status = status;
    const { executionId, messageId, mode } = entry.input;
    this.emit({ executionId, messageId, mode, status });
  }
}

const isWaiting = ({ status }: Entry): boolean => status === 'pending' || status === 'queued';
const isSteering = ({ input }: Entry): boolean => input.mode === 'steer';
