import { modelHistory } from '../session/history.js';
import type {
  AssistantMessage,
  ImagePart,
  SessionTools,
  StopReason,
  ToolCallPart,
  ToolResult,
  UserMessage,
} from '../types.js';
import type { Answer } from './answer-stream.js';
import { type Compaction, compact, isNearLimit, TOO_LONG } from './compaction.js';
import { type ModelCalls, newCallId } from './model-calls.js';
import { lostCall, saysNothing, withoutFalseEnd } from './no-answer.js';
import { Patience } from './patience.js';
import { canBeAccepted } from './refused-content.js';
import { finishAnswer, sayMessage } from './say-message.js';
import type { SessionState } from './session-state.js';
import { instructionTokens } from './tokens.js';
import { runToolCall } from './tool-call.js';
import { messageText } from './transcript.js';

/** Some providers refuse requests with more than 128 tools. Those that the model has searched for last are kept. */
const MOST_FOUND = 60;
/** A model that asks for too much at once may do so again and again. */
const MOST_OVERFLOWS = 3;

/** One run: from what the user says until the model has nothing more to do. */
export class Run {
  private patience: Patience;
  private hasShortened = false;
  /** For how many answers in a row nothing but a summary of the conversation had room. */
  private overflows = 0;
  /** Answers in a row with a call that could not be run. */
  private lostCalls = 0;

  constructor(
    private readonly state: SessionState,
    private readonly calls: ModelCalls,
    private readonly signal: AbortSignal,
  ) {
    this.patience = new Patience(state.retries);
  }

  async say(text: string, images: readonly ImagePart[] = []): Promise<void> {
    const content =
      images.length > 0 ? await this.state.manager.keepPictures([{ type: 'text', text }, ...images]) : text;
    sayMessage(this.state, { role: 'user', content, timestamp: Date.now() } satisfies UserMessage);
  }

  async converse(): Promise<StopReason> {
    for (;;) {
      for (const text of this.state.queue.takeSteering()) await this.say(text);
      await this.stayWithinLimit();
      const ended = await this.calls.answer(this.signal);
      if (!ended) return 'aborted';
      const judged = withoutFalseEnd(ended, this.lostCalls);
      if (judged.message.stopReason === 'error' && (await this.triesAgain(judged))) continue;
      // After its tools, a model can be done without another word. Most have one when they are asked once more.
      const answer = saysNothing(ended) && this.hasResults() ? ended : judged;
      const { message } = answer;

      finishAnswer(this.state, message);
      const called = await this.runTools(message);
      this.state.emit({ type: 'turn_end', message });
      if (this.signal.aborted) return 'aborted';
      if (message.stopReason === 'error') return 'error';
      this.patience = new Patience(this.state.retries);
      if (!this.hasShortened) this.overflows = 0;
      this.hasShortened = false;
      this.lostCalls = lostCall(answer) ? this.lostCalls + 1 : 0;
      if (called) continue;
      const next = this.state.queue.takeNext();
      if (next.length === 0) return message.stopReason;
      for (const text of next) await this.say(text);
    }
  }

  private hasResults(): boolean {
    const { messages } = modelHistory(this.state.manager.entries);
    return messages.findLast(({ message }) => message.role !== 'assistant')?.message.role === 'toolResult';
  }

  private async runTools({ content, stopReason }: AssistantMessage): Promise<boolean> {
    if (stopReason === 'error' || stopReason === 'aborted') return false;
    const calls = content.filter((part) => part.type === 'toolCall');
    for (const call of calls) {
      if (this.signal.aborted) break;
      const { isError, ...result } = this.state.queue.hasSteering ? NOT_RUN : await this.runTool(call);
      const about = { toolCallId: call.id, toolName: call.name, isError };
      const shown = await this.state.manager.keepResult(result.content);
      sayMessage(this.state, { role: 'toolResult', ...about, content: shown, timestamp: Date.now() });
    }
    return calls.length > 0;
  }

  private async runTool(call: ToolCallPart, signal = this.signal): Promise<ToolResult & { isError: boolean }> {
    const { model, emit } = this.state;
    const about = { toolCallId: call.id, toolName: call.name };
    emit({ type: 'tool_execution_start', ...about, args: call.arguments });
    const { isError, ...result } = await runToolCall(call, this.tools(), model, signal);
    emit({ type: 'tool_execution_end', ...about, result, isError });
    return { ...result, isError };
  }

  private tools(): SessionTools {
    const { agent, queue, found } = this.state;
    return {
      all: agent.tools,
      call: async (name, args, signal) => {
        signal.throwIfAborted();
        if (queue.hasSteering) return NOT_RUN;
        return this.runTool({ type: 'toolCall', id: newCallId(), name, arguments: args }, signal);
      },
      show: (names) => {
        for (const name of names) {
          found.delete(name);
          found.add(name);
        }
        for (const name of [...found].slice(0, -MOST_FOUND)) found.delete(name);
      },
    };
  }

  /** Gets ready for another attempt after a failed answer, of which nothing stays; false when it has to stand. */
  private async triesAgain(answer: Answer): Promise<boolean> {
    const { manager, emit } = this.state;
    const { message } = answer;
    const { messages } = modelHistory(manager.entries);
    if (canBeAccepted([...messages.map((entry) => entry.message), message])) {
      emit({ type: 'retry', message, at: Date.now() });
      manager.append({ type: 'message', message }); // tells all later requests what to leave out
      return true;
    }
    if (answer.contextOverflow) {
      if (this.hasShortened || this.overflows >= MOST_OVERFLOWS) return false;
      this.hasShortened = true;
      const compaction = await this.shorten();
      if (!compaction) return false;
      this.overflows = compaction.firstKeptId ? 0 : this.overflows + 1;
      emit({ type: 'retry', message, at: Date.now() });
      return true;
    }
    if (!(await this.pause(answer, this.patience))) return false;
    this.calls.spend('failed_answer', message);
    return true;
  }

  /** Waits until a failed request can be repeated; false when that makes no sense. */
  private async pause(answer: Answer, patience: Patience): Promise<boolean> {
    const wait = patience.waitAfter(answer);
    if (wait === undefined) return false;
    this.state.emit({ type: 'retry', message: answer.message, at: Date.now() + wait });
    await this.state.sleep(wait, this.signal).catch(() => {}); // stopped meanwhile
    return !this.signal.aborted;
  }

  private async stayWithinLimit(): Promise<void> {
    const { manager, model } = this.state;
    // Without a summary the request may still fit, and the provider says so if not.
    const isFull = isNearLimit(modelHistory(manager.entries), model, () => instructionTokens(this.state));
    if (isFull) await this.shorten();
  }

  private async shorten(): Promise<Compaction | undefined> {
    const { manager, model } = this.state;
    const request = manager.entries.findLast((entry) => entry.type === 'message' && entry.message.role === 'user');
    const text = request?.type === 'message' ? messageText(request.message) : '';
    const compaction = await compact(modelHistory(manager.entries), text, model, (...asked) =>
      this.summarise(...asked),
    );
    if (compaction) manager.append({ type: 'compaction', ...compaction });
    return compaction;
  }

  private async summarise(systemPrompt: string, question: string): Promise<string | typeof TOO_LONG | undefined> {
    const messages: UserMessage[] = [{ role: 'user', content: question, timestamp: Date.now() }];
    const context = { systemPrompt, messages, tools: [] };
    const request = { model: this.state.model, thinkingLevel: 'off' as const, context };
    const patience = new Patience(this.state.retries);
    for (;;) {
      const answer = await this.calls.ask(request, 'compaction', this.signal);
      const { stopReason } = answer.message;
      if (stopReason === 'stop' || stopReason === 'length') return messageText(answer.message);
      if (answer.contextOverflow) return TOO_LONG;
      if (!(await this.pause(answer, patience))) return undefined;
    }
  }
}

const NOT_RUN = {
  content: [{ type: 'text' as const, text: 'Not run: the user has said something first.' }],
  isError: true,
};
