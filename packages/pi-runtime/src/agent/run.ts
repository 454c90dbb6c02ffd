import { setTimeout as sleep } from 'node:timers/promises';
import { modelHistory } from '../session/history.js';
import type { AssistantMessage, ImagePart, StopReason, UserMessage } from '../types.js';
import type { Answer } from './answer-stream.js';
import { compact, isNearLimit } from './compaction.js';
import type { ModelCalls } from './model-calls.js';
import { canBeAccepted } from './refused-content.js';
import { sayMessage } from './say-message.js';
import type { SessionState } from './session-state.js';
import { runToolCall } from './tool-call.js';
import { messageText } from './transcript.js';

const FIRST_WAIT_MS = 2000;
const LONGEST_WAIT_MS = 60_000;

/** One run: from what the user says until the model has nothing more to do. */
export class Run {
  private failures = 0;
  private hasShortened = false;

  constructor(
    private readonly state: SessionState,
    private readonly calls: ModelCalls,
    private readonly signal: AbortSignal,
  ) {}

  async say(text: string, images: readonly ImagePart[] = []): Promise<void> {
    const content = images.length > 0 ? await this.state.manager.keepImages([{ type: 'text', text }, ...images]) : text;
    sayMessage(this.state, { role: 'user', content, timestamp: Date.now() } satisfies UserMessage);
  }

  async converse(): Promise<StopReason> {
    for (;;) {
      for (const text of this.state.queue.takeSteering()) await this.say(text);
      await this.stayWithinLimit();
      const answer = await this.calls.answer(this.signal);
      if (!answer) return 'aborted';
      const { message } = answer;
      const called = await this.runTools(message);
      this.state.emit({ type: 'turn_end', message });

      if (this.signal.aborted) return 'aborted';
      if (message.stopReason === 'error') {
        if (await this.canTryAgain(answer)) continue;
        return this.signal.aborted ? 'aborted' : 'error';
      }
      this.failures = 0;
      this.hasShortened = false;
      if (called) continue;
      const next = this.state.queue.takeNext();
      if (next.length === 0) return message.stopReason;
      for (const text of next) await this.say(text);
    }
  }

  private async runTools({ content, stopReason }: AssistantMessage): Promise<boolean> {
    if (stopReason === 'error' || stopReason === 'aborted') return false;
    const calls = content.filter((part) => part.type === 'toolCall');
    for (const call of calls) {
      if (this.signal.aborted) break;
      const about = { toolCallId: call.id, toolName: call.name };
      this.state.emit({ type: 'tool_execution_start', ...about, args: call.arguments });
      const { agent, model } = this.state;
      const { isError, ...result } = await runToolCall(call, agent.tools, model, this.signal);
      this.state.emit({ type: 'tool_execution_end', ...about, result, isError });
      const shown = await this.state.manager.keepImages(result.content);
      sayMessage(this.state, { role: 'toolResult', ...about, content: shown, isError, timestamp: Date.now() });
    }
    return calls.length > 0;
  }

  private async canTryAgain(answer: Answer): Promise<boolean> {
    const { messages } = modelHistory(this.state.manager.entries);
    if (canBeAccepted(messages.map(({ message }) => message))) return true;
    if (!answer.contextOverflow) return this.pause(answer, this.failures++);
    if (this.hasShortened) return false;
    this.hasShortened = true;
    return this.shorten();
  }

  /** Waits until a failed request can be repeated; false when that makes no sense. */
  private async pause({ retryable, retryAfterMs }: Answer, failures: number): Promise<boolean> {
    const wait = retryAfterMs ?? FIRST_WAIT_MS * 2 ** failures * (1 + Math.random() / 4);
    if (!retryable || failures >= this.state.retries || wait > LONGEST_WAIT_MS) return false;
    await sleep(wait, undefined, { signal: this.signal }).catch(() => {}); // stopped meanwhile
    return !this.signal.aborted;
  }

  private async stayWithinLimit(): Promise<void> {
    const { manager, model } = this.state;
    // Without a summary the request may still fit, and the provider says so if not.
    if (isNearLimit(modelHistory(manager.entries), model)) await this.shorten();
  }

  private async shorten(): Promise<boolean> {
    const { manager, model } = this.state;
    const request = manager.entries.findLast((entry) => entry.type === 'message' && entry.message.role === 'user');
    const text = request?.type === 'message' ? messageText(request.message) : '';
    const compaction = await compact(modelHistory(manager.entries), text, model, (...asked) =>
      this.summarise(...asked),
    );
    if (compaction) manager.append({ type: 'compaction', ...compaction });
    return compaction !== undefined;
  }

  private async summarise(systemPrompt: string, question: string): Promise<string | undefined> {
    const messages: UserMessage[] = [{ role: 'user', content: question, timestamp: Date.now() }];
    const context = { systemPrompt, messages, tools: [] };
    const request = { model: this.state.model, thinkingLevel: 'off' as const, context };
    for (let failures = 0; ; failures++) {
      const answer = await this.calls.ask(request, 'compaction', this.signal);
      const { stopReason } = answer.message;
      if (stopReason === 'stop' || stopReason === 'length') return messageText(answer.message);
      if (!(await this.pause(answer, failures))) return undefined;
    }
  }
}
