import type { HandoffSchema } from '../../../contracts/executions/execution-outcome.js';
import type { ChatTarget } from '../../shared/chat-target.js';
import type { ChatEvent } from '../transport/chat-event.js';
import { ChatFailure } from '../transport/chat-failure.js';
import type { ChatTransport } from '../transport/chat-transport.js';
import type { ChatMessage } from './chat-message.js';
import type { Chats } from './chats.js';
import type { HandoffRecord, HandoffResult } from './handoff-record.js';

/** Resolves when the specialist is done, and rejects with what the user is told when it cannot begin. */
export type ContinueHandoff = (executionId: string, handoff: HandoffSchema) => Promise<void>;

/** Requests that the assistant has passed on to specialists. Every chat that holds one shows the same. */
export class Handoffs {
  onHandoff: ContinueHandoff | undefined;

  constructor(
    private readonly chats: Chats,
    private readonly transport: Pick<ChatTransport, 'outcome' | 'written'>,
  ) {}

  /** Has a specialist go on with what the user had asked for in the execution. */
  async passOn(source: ChatTarget, executionId: string, handoff: HandoffSchema, summary: string): Promise<void> {
    const destination = { ...handoff.target, description: '' };
    const record: HandoffRecord = { id: executionId, source, destination, summary, status: 'preparing' };
    this.chats.set(source.id, { handoffs: [...this.chats.get(source.id).handoffs, record] });
    try {
      if (!this.onHandoff) throw new ChatFailure(texts.nobodyGoesOn);
      await this.onHandoff(executionId, handoff);
    } catch (error) {
      this.update(executionId, { status: 'failed', error: (error as Error).message || texts.notOpened });
    }
  }

  /** `passOn` for what was handed over while nobody was looking. A specialist may be at it, or done. */
  async takeUp(source: ChatTarget, executionId: string, handoff: HandoffSchema, summary: string): Promise<void> {
    const { target, executionId: workId } = handoff;
    const work = workId === undefined ? undefined : await this.transport.outcome(workId).catch(() => undefined);
    const specialist = this.chats.workOf(target.id);
    if (!work || (work.status === 'running' && !specialist)) return this.passOn(source, executionId, handoff, summary);

    const result: HandoffResult = {
      status: work.status,
      text: (await this.transport.written(work.id)) ?? work.outputPreview,
      progress: work.progress,
      outputs: [],
      executionId: work.id,
      ...(work.failure && { error: work.failure.message }),
    };
    const destination = { ...target, description: '' };
    const record: HandoffRecord = { id: executionId, source, destination, summary, status: 'accepted', result };
    this.chats.set(source.id, { handoffs: [...this.chats.get(source.id).handoffs, record] });
    if (work.status === 'running' && specialist) specialist.handoffId = executionId; // its chat is open and follows it
  }

  /** The specialist begins, with the accounts that the assistant had. */
  attach(specialist: ChatTarget, id: string): void {
    this.update(id, { destination: specialist, status: 'starting', result: begun });
    const record = this.#find(id);
    if (!record) return;
    const others = this.chats.get(specialist.id).handoffs.filter((handoff) => handoff.id !== id);
    const { connectionIds } = this.chats.get(record.source.id);
    this.chats.set(specialist.id, { connectionIds, handoffs: [...others, record] });
  }

  update(id: string, change: Partial<HandoffRecord>): void {
    this.#change(id, (handoff) => ({ ...handoff, ...change }));
  }

  /** Shows how far the specialist is. */
  report(id: string, change: Partial<HandoffResult>): void {
    this.#change(id, (handoff) => ({ ...handoff, result: { ...begun, ...handoff.result, ...change } }));
  }

  #change(id: string, change: (handoff: HandoffRecord) => HandoffRecord): void {
    for (const agentId of this.chats.ids()) {
      const { handoffs } = this.chats.get(agentId);
      if (!handoffs.some((handoff) => handoff.id === id)) continue;
      this.chats.set(agentId, { handoffs: handoffs.map((handoff) => (handoff.id === id ? change(handoff) : handoff)) });
    }
  }

  #find(id: string): HandoffRecord | undefined {
    const all = this.chats.ids().flatMap((agentId) => this.chats.get(agentId).handoffs);
    return all.find((handoff) => handoff.id === id);
  }
}

const begun: HandoffResult = { status: 'running', text: '', progress: 'Starting…', outputs: [] };

/** What an event of the specialist's turn changes in the result that the assistant's chat shows. */
export function resultChange(event: ChatEvent, reply: ChatMessage): Partial<HandoffResult> {
  const { text, outputs = [], previews } = reply;
  switch (event.type) {
    case 'accepted':
      return { executionId: event.outcome.id, progress: 'Working…' };
    case 'conversation': {
      const { role, activity } = event.message;
      return role === 'assistant' && event.phase === 'end' && !activity ? { text, outputs, previews } : {};
    }
    case 'ui_preview':
    case 'output':
      return { outputs, previews };
    case 'written':
      return text ? { text } : {};
    case 'text':
    case 'replace-text':
      return { text, progress: 'Writing response…' };
    case 'progress':
      return { progress: event.label };
    default:
      return {};
  }
}

const texts = {
  nobodyGoesOn: 'Open the specialist to continue. Your request remains in this conversation.',
  notOpened: 'Could not open the specialist. Your request remains here.',
} as const;
