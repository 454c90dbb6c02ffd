import type { AgentSession, AgentSessionEvent, AssistantMessage, Message, MessageUpdate } from '@ulmira/pi-runtime';
import type { ActiveExecution, OwnEvent } from './active-execution.js';
import { failureDetail } from './provider-failure.js';
import { ToolEvents } from './tool-events.js';
import { readUsage } from './usage.js';

type SessionEvent<Type extends AgentSessionEvent['type']> = Extract<AgentSessionEvent, { type: Type }>;

const ASKING = 'Contacting the model…';

/** Tells the host what happens in one session, as long as it happens in an execution. */
export class SessionEvents {
  readonly #tools: ToolEvents;
  /** The user reads that nothing comes from the model. */
  #isWaiting = false;

  constructor(
    private readonly active: () => ActiveExecution | undefined,
    session: Pick<AgentSession, 'agent'>,
    /** Where the agent's own instructions and skills lie, the closest first. */
    ...resourceFolders: readonly string[]
  ) {
    this.#tools = new ToolEvents(session, resourceFolders);
  }

  readonly receive = (event: AgentSessionEvent): void => {
    const execution = this.active();
    if (!execution) return;
    switch (event.type) {
      case 'agent_start':
        execution.progress(ASKING, { category: 'think', status: 'running' });
        break;
      case 'queue_update':
        execution.inputs?.queueUpdated(event.steering, event.followUp);
        break;
      case 'retry':
        execution.trace('response', 'Model response', event.message);
        if (event.at > Date.now()) this.#waitUntil(event.at, execution, nextAttempt(execution, event));
        break;
      case 'silence':
        this.#wait(execution, 'The model has sent nothing for a minute…');
        break;
      case 'message_start':
        this.#goOn(execution);
        startMessage(execution, event.message);
        break;
      case 'message_update':
        this.#goOn(execution);
        execution.send(streamed(event.part, execution.recorder?.messageId));
        break;
      case 'message_end':
        this.#endMessage(execution, event.message);
        break;
      case 'tool_execution_start':
        this.#tools.start(execution, event);
        break;
      case 'tool_execution_end':
        this.#tools.end(execution, event);
        break;
      case 'turn_end':
        recordTurnOutcome(execution, event.message);
        break;
      case 'entry_appended':
        // The prompt cache tells its own.
        if (event.entry.type === 'usage' && event.entry.kind !== 'cache_warm') sendUsage(execution, event.entry.usage);
        break;
    }
  };

  #wait(execution: ActiveExecution, label: string): void {
    this.#isWaiting = true;
    execution.progress(label, { category: 'think', status: 'running' });
  }

  /** From then on the model is asked again, and may take its time. */
  #waitUntil(time: number, execution: ActiveExecution, label: string): void {
    this.#wait(execution, label);
    const askAgain = () => this.#isWaiting && this.active() === execution && this.#wait(execution, ASKING);
    setTimeout(askAgain, time - Date.now()).unref();
  }

  #goOn(execution: ActiveExecution): void {
    if (this.#isWaiting) execution.progress('Working…', { category: 'think', status: 'running' });
    this.#isWaiting = false;
  }

  #endMessage(execution: ActiveExecution, message: Message): void {
    if (message.role === 'toolResult') {
      const label = this.#tools.takeResultLabel(message.toolCallId);
      if (label) execution.recorder?.toolResult(message, label);
      return;
    }
    execution.recorder?.end(message);
    if (message.role !== 'assistant') return;
    execution.trace('response', 'Model response', message);
    sendUsage(execution, message.usage);
  }
}

function sendUsage(execution: ActiveExecution, value: unknown): void {
  const usage = readUsage(value);
  if (usage) execution.send({ type: 'usage', usage });
}

function nextAttempt({ credentials }: ActiveExecution, { message, at }: SessionEvent<'retry'>): string {
  const reason = failureDetail(message.provider, message.errorMessage ?? '', credentials.all);
  return `Next attempt at ${new Date(at).toTimeString().slice(0, 8)}: ${reason}`;
}

function startMessage({ inputs, recorder }: ActiveExecution, message: Message): void {
  if (message.role === 'assistant') recorder?.start(message);
  if (message.role !== 'user') return;
  const { content } = message;
  const text =
    typeof content === 'string' ? content : content.map((part) => (part.type === 'text' ? part.text : '')).join('');
  recorder?.start(message, inputs?.delivered(text));
}

/** Text and thoughts carry the id of the message that they are part of. */
function streamed(part: MessageUpdate, messageId: string | undefined): OwnEvent {
  switch (part.type) {
    case 'text_delta':
      return { type: 'text', messageId, delta: part.delta };
    case 'thinking_start':
      return { type: 'thinking', messageId, phase: 'start', text: '' };
    case 'thinking_delta':
      return { type: 'thinking', messageId, phase: 'delta', text: part.delta };
    case 'thinking_end':
      return { type: 'thinking', messageId, phase: 'end', text: part.thinking };
  }
}

/** Only the last answer decides whether the execution failed: the runtime tries again after some failures. */
function recordTurnOutcome(execution: ActiveExecution, { stopReason, errorMessage }: AssistantMessage): void {
  execution.failure = stopReason === 'error' ? errorMessage || 'Model request failed' : undefined;
  if (stopReason === 'aborted') execution.abort();
}
