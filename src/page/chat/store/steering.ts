import type { ExecutionMessageSchema, MessageReceiptSchema } from '../../../contracts/executions/execution-message.js';
import type { ChatTarget } from '../../shared/chat-target.js';
import { failureText } from '../transport/chat-failure.js';
import type { ChatTransport } from '../transport/chat-transport.js';
import type { Chats } from './chats.js';

const MAX_CHARS = 2_000;

/** What the user adds to a running turn. */
export class Steering {
  constructor(
    private readonly chats: Chats,
    private readonly transport: Pick<ChatTransport, 'submitMessage'>,
  ) {}

  async submit({ id: agentId }: ChatTarget, typed: string, mode: ExecutionMessageSchema['mode']): Promise<boolean> {
    const text = typed.trim();
    const { status, messages, messageSending, liveMessages = [] } = this.chats.get(agentId);
    const executionId = messages.findLast(({ executionStatus }) => executionStatus === 'running')?.executionId;
    if (!executionId || status !== 'running' || messageSending || !text) return false;
    if (text.length > MAX_CHARS || text.startsWith('/')) {
      this.chats.set(agentId, { messageError: texts.unfit });
      return false;
    }
    const input = { executionId, messageId: crypto.randomUUID(), text, mode };
    const receipt: MessageReceiptSchema = { executionId, messageId: input.messageId, mode, status: 'pending' };
    this.chats.set(agentId, {
      messageSending: true,
      messageError: null,
      liveMessages: [...liveMessages, { input, receipt }],
    });
    const answer = await this.transport.submitMessage(input).catch((error): MessageReceiptSchema => {
      this.chats.set(agentId, { messageError: failureText(error, texts.unconfirmed) });
      return { ...receipt, status: 'rejected' };
    });
    // By now an event may have told more than the answer.
    this.#receive(agentId, answer, (known) => known.status === 'pending');
    this.chats.set(agentId, { messageSending: false });
    return answer.status !== 'rejected' && answer.status !== 'cancelled';
  }

  /** After the end of an execution: asks what became of the messages that it may not have read. True if there are any. */
  async settle(agentId: string, executionId: string): Promise<boolean> {
    const own = (this.chats.get(agentId).liveMessages ?? []).filter(({ input }) => input.executionId === executionId);
    for (const { input, receipt } of own.filter(({ receipt }) => isOpen(receipt))) {
      const answer = await this.transport.submitMessage(input).catch(() => receipt); // then it counts as cancelled
      this.#receive(agentId, isOpen(answer) ? { ...receipt, status: 'cancelled' } : answer);
    }
    return own.length > 0;
  }

  #receive(agentId: string, receipt: MessageReceiptSchema, counts = (_known: MessageReceiptSchema) => true): void {
    const liveMessages = this.chats
      .get(agentId)
      .liveMessages?.map((live) =>
        live.input.messageId === receipt.messageId && counts(live.receipt) ? { ...live, receipt } : live,
      );
    this.chats.set(agentId, { liveMessages });
  }
}

const isOpen = ({ status }: MessageReceiptSchema): boolean => status === 'pending' || status === 'queued';

const texts = {
  unfit: 'Use plain text up to 2000 characters; slash commands are not supported here.',
  unconfirmed: 'Message delivery could not be confirmed. Review the conversation before retrying.',
} as const;
