import type { AgentSessionEvent, AssistantMessage, Message, MessageUpdate } from '@ulmira/pi-runtime';
import type { ActiveExecution, OwnEvent } from './active-execution.js';
import { ToolEvents } from './tool-events.js';
import { readUsage } from './usage.js';

/** Tells the host what happens in one session, as long as it happens in an execution. */
export class SessionEvents {
  readonly #tools: ToolEvents;

  constructor(
    private readonly active: () => ActiveExecution | undefined,
    agentDirectory?: string,
  ) {
    this.#tools = new ToolEvents(agentDirectory);
  }

  readonly receive = (event: AgentSessionEvent): void => {
    const execution = this.active();
    if (!execution) return;
    switch (event.type) {
      case 'agent_start':
        execution.progress('Contacting the model…', { category: 'think', status: 'running' });
        break;
      case 'queue_update':
        execution.inputs?.queueUpdated(event.steering, event.followUp);
        break;
      case 'message_start':
        startMessage(execution, event.message);
        break;
      case 'message_update':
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
        break;
    }
  };

  #endMessage(execution: ActiveExecution, message: Message): void {
    if (message.role === 'toolResult') {
      const label = this.#tools.takeResultLabel(message.toolCallId);
      if (label) execution.recorder?.toolResult(message, label);
      return;
    }
    execution.recorder?.end(message);
    if (message.role !== 'assistant') return;
    execution.trace('response', 'Model response', message);
    const usage = readUsage(message.usage);
    if (usage) execution.send({ type: 'usage', usage });
  }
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
