import type { ChatTarget } from '../../shared/chat-target.js';
import type { ChatTransport } from '../transport/chat-transport.js';
import type { Chats } from './chats.js';

interface Use {
  readonly target: ChatTarget;
  readonly promptId: string;
  /** The host counts each of these once, however often it hears of it. */
  readonly usageId: string;
}

/** Counts which prompt examples are really sent. */
export class PromptUses {
  /** By agent: the example that its draft began with. */
  readonly selected = new Map<string, string>();
  readonly #waiting = new Map<string, Use[]>();
  readonly #recording = new Map<string, Promise<void>>();

  constructor(
    private readonly chats: Chats,
    private readonly transport: Pick<ChatTransport, 'recordGuidanceUsage'>,
  ) {}

  add(use: Use): void {
    const { id } = use.target;
    this.#waiting.set(id, [...(this.#waiting.get(id) ?? []), use]);
    void this.record(id);
  }

  /** Tells the host of the uses that it has not heard of. Calls that come meanwhile share the work. */
  record(agentId: string): Promise<void> {
    const recording = this.#recording.get(agentId) ?? this.#record(agentId);
    this.#recording.set(agentId, recording);
    return recording;
  }

  async #record(agentId: string): Promise<void> {
    await undefined; // so that it is known to be at work before it can end
    try {
      for (let use = this.#next(agentId); use; use = this.#next(agentId)) {
        await this.transport.recordGuidanceUsage(use.target, use.promptId, use.usageId);
        this.#waiting.get(agentId)?.shift();
        this.chats.set(agentId, { guidanceUsageError: null });
      }
    } catch {
      this.chats.set(agentId, { guidanceUsageError: notCounted });
    } finally {
      this.#recording.delete(agentId);
    }
  }

  #next(agentId: string): Use | undefined {
    return this.#waiting.get(agentId)?.[0];
  }
}

const notCounted = 'Could not update frequent prompts. Your message was still sent.';
