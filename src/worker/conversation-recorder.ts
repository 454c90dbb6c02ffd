import { randomUUID } from 'node:crypto';
import type { AssistantMessage, Message, SessionManager, ToolResultMessage, UserMessage } from '@ulmira/pi-runtime';
import type { ConversationMessageSchema } from '../contracts/agents/conversation-message.js';
import {
  CONVERSATION_ATTRIBUTION,
  classifyAssistant,
  clipConversationText,
  contentHash,
  messageText,
} from '../formats/conversation-message.js';
import type { ActiveExecution } from './active-execution.js';

interface CurrentMessage {
  readonly id: string;
  readonly role: 'user' | 'assistant';
  readonly visiblePrompt?: string;
  readonly attachments?: readonly string[] | undefined;
}

/**
 * Shows the conversation of one execution as people see it, and notes beside each message in the conversation file what
 * they saw. The note comes first, while the runtime tells of a message that it has yet to store.
 */
export class ConversationRecorder {
  #current: CurrentMessage | undefined;
  #isFirstPrompt = true;

  constructor(
    private readonly execution: Pick<ActiveExecution, 'executionId' | 'send'>,
    /** What the user wrote, without what was added for the model. */
    private readonly visiblePrompt: string,
    private readonly manager: Pick<SessionManager, 'appendCustomEntry'>,
    /** The names of the files and pictures that came with the prompt. */
    private readonly attachments: readonly string[] = [],
  ) {}

  get messageId(): string | undefined {
    return this.#current?.id;
  }

  /** `typed` is what the user wrote of a message that was sent while the execution ran. */
  start(message: UserMessage | AssistantMessage, typed?: string): CurrentMessage {
    const { role } = message;
    const id = randomUUID();
    if (this.#current?.role === 'assistant') this.#takeBack(this.#current.id);
    if (role === 'assistant') {
      this.#current = { id, role };
      this.#tell('start', { id, role, text: '', kind: 'pending' });
    } else {
      const visiblePrompt = this.#isFirstPrompt ? this.visiblePrompt : (typed ?? messageText(message));
      const attachments = this.#isFirstPrompt ? this.attachments : undefined;
      this.#isFirstPrompt = false;
      this.#current = { id, role, visiblePrompt, attachments };
      this.#tell('start', { id, role, text: visiblePrompt });
    }
    return this.#current;
  }

  end(message: UserMessage | AssistantMessage): void {
    const { role } = message;
    const { id, visiblePrompt, attachments } = this.#current?.role === role ? this.#current : this.start(message);
    this.#note(message, {
      id,
      ...(visiblePrompt !== undefined && { visiblePrompt }),
      ...(attachments?.length && { attachments }),
    });
    this.#current = undefined;

    const text = visiblePrompt ?? messageText(message);
    const shown = clipConversationText(text);
    this.#tell('end', {
      id,
      role,
      text: shown,
      truncated: shown.length < text.length,
      ...(message.role === 'assistant' && { kind: classifyAssistant(message), ...thinkingOf(message) }),
    });
  }

  /** An answer without an end has failed and is asked for again: as if it had said nothing. */
  #takeBack(id: string): void {
    this.#tell('start', { id, role: 'assistant', text: '', thinking: '', kind: 'pending' });
  }

  /** One line for people in place of a tool's result. */
  toolResult(message: ToolResultMessage, label: string): void {
    const id = randomUUID();
    this.#note(message, { id, displayText: label });
    this.#tell('end', { id, role: 'assistant', text: label, kind: 'process', activity: true });
  }

  #note({ role, content }: Message, { id, ...shown }: Partial<CurrentMessage> & { displayText?: string }) {
    const { executionId } = this.execution;
    this.manager.appendCustomEntry(CONVERSATION_ATTRIBUTION, {
      id,
      executionId,
      role,
      contentHash: contentHash(content),
      ...shown,
    });
  }

  #tell(phase: 'start' | 'end', message: Omit<ConversationMessageSchema, 'executionId'>): void {
    const { executionId } = this.execution;
    this.execution.send({ type: 'conversation', phase, message: { ...message, executionId } });
  }
}

function thinkingOf({ content }: AssistantMessage): Pick<ConversationMessageSchema, 'thinking' | 'thinkingTruncated'> {
  const text = content.flatMap((part) => (part.type === 'thinking' ? [part.thinking] : [])).join('\n\n');
  if (!text.trim()) return {};
  const thinking = clipConversationText(text);
  return { thinking, thinkingTruncated: thinking.length < text.length };
}
