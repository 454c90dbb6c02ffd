import { randomInt } from 'node:crypto';
import { answerOf } from '../providers/outcome.js';
import { modelHistory } from '../session/history.js';
import type { AssistantMessage, StreamEvent } from '../types.js';
import { type Answer, answerStream } from './answer-stream.js';
import { answerLimit } from './compaction.js';
import type { MessageUpdate } from './events.js';
import type { AnsweredRequest, ModelRequest } from './model-request.js';
import { requestMessages } from './request-messages.js';
import { offeredTools, type SessionState } from './session-state.js';
import { instructionTokens } from './tokens.js';

const HEARD = new Set<StreamEvent['type']>(['thinking_start', 'thinking_delta', 'thinking_end', 'text_delta']);

/** The requests of one session to its model. */
export class ModelCalls {
  constructor(
    private readonly state: SessionState,
    private readonly answered: (newest: AnsweredRequest) => void,
  ) {}

  /**
   * Has the model answer the conversation as it stands. The caller decides whether the answer becomes a part of it.
   * Nothing when the run is stopped before a request goes out.
   */
  async answer(signal: AbortSignal): Promise<Answer | undefined> {
    const { model, thinkingLevel, manager, extensions, emit } = this.state;
    const history = modelHistory(manager.entries);
    const { messages } = await extensions.emit('context', { messages: requestMessages(history) });
    if (signal.aborted) return undefined;

    const context = { systemPrompt: this.state.systemPrompt(), tools: offeredTools(this.state), messages };
    const maxTokens = answerLimit(history, model, () => instructionTokens(this.state));
    const request = { model, thinkingLevel, maxTokens, context };
    const sentAt = Date.now();
    let begun = false;
    for await (const event of this.send(request, signal, this.tellSilence)) {
      if (!begun || event.type === 'restart') {
        begun = true;
        const errorMessage = 'The program ended while this answer was being written.';
        const message = answerOf(model, { stopReason: 'aborted', errorMessage });
        manager.begin(message);
        emit({ type: 'message_start', message });
      }
      if (event.type === 'done') {
        const message = withOwnCallIds(event.message);
        const isComplete = message.stopReason !== 'error' && message.stopReason !== 'aborted';
        if (isComplete) this.answered({ request, sentAt, usage: message.usage });
        return { ...event, message };
      }
      manager.hear(event);
      if (HEARD.has(event.type)) emit({ type: 'message_update', part: event as MessageUpdate });
    }
    return undefined;
  }

  /** Asks for an answer that is not part of the conversation. Only what it cost is kept. */
  async ask(request: ModelRequest, kind: 'cache_warm' | 'compaction', signal: AbortSignal): Promise<Answer> {
    let answer: Answer = {
      type: 'done',
      message: answerOf(request.model, { stopReason: 'aborted' }),
      retryable: false,
    };
    const onSilence = kind === 'cache_warm' ? undefined : this.tellSilence; // nobody waits for it
    for await (const event of this.send(request, signal, onSilence)) if (event.type === 'done') answer = event;
    this.spend(kind, answer.message);
    return answer;
  }

  /** Keeps what an answer has cost that is not part of the conversation. */
  spend(kind: 'cache_warm' | 'compaction' | 'failed_answer', { provider, model, usage }: AssistantMessage): void {
    if (usage.totalTokens > 0) this.state.manager.append({ type: 'usage', kind, provider, model, usage });
  }

  private readonly tellSilence = () => this.state.emit({ type: 'silence' });

  private async *send(
    { model, context, ...options }: ModelRequest,
    signal: AbortSignal,
    onSilence?: () => void,
  ): AsyncGenerator<StreamEvent> {
    const { manager, extensions, agent } = this.state;
    let responded: Promise<unknown> | undefined;
    const open = async () => {
      const messages = await manager.load(context.messages);
      signal.throwIfAborted();
      return agent.streamFunction(
        model,
        { ...context, messages },
        {
          ...options,
          signal,
          sessionId: manager.getSessionId(),
          onPayload: async (payload, actual) =>
            (await extensions.emit('before_provider_request', { payload, model: actual })).payload,
          onResponse: (response) => {
            responded = extensions.emit('after_provider_response', response);
          },
          onSilence,
        },
      );
    };
    for await (const event of answerStream(model, open, signal)) {
      await responded;
      yield event;
    }
  }
}

/** Some providers begin to count anew in every answer. What they attach to it may name a call, too. */
function withOwnCallIds(message: AssistantMessage): AssistantMessage {
  const content = message.content.map((part) => (part.type === 'toolCall' ? { ...part, id: newCallId() } : part));
  const names = new Map(message.content.map((part, at) => [idOf(part), idOf(content[at])]));
  const renamed = <Meta>(meta: Meta): Meta =>
    JSON.parse(JSON.stringify(meta), (_key, value) => (typeof value === 'string' && names.get(value)) || value);
  return { ...message, content: content.map((part) => (part.meta ? { ...part, meta: renamed(part.meta) } : part)) };
}

const idOf = (part?: AssistantMessage['content'][number]) => (part?.type === 'toolCall' ? part.id : undefined);

/** Nine letters and digits are accepted by every provider. */
export const newCallId = (): string =>
  randomInt(36 ** 9)
    .toString(36)
    .padStart(9, '0');
