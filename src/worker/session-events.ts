import { isAbsolute, relative, sep } from 'node:path';
import type { AgentSessionEvent, AssistantMessage, Message } from '@ulmira/pi-runtime';
import type { ToolCallSchema } from '../contracts/tool-evidence.js';
import { sha256 } from '../kernel/json.js';
import { cutText } from '../kernel/text.js';
import type { ActiveExecution, OwnEvent } from './active-execution.js';
import { type ToolActivity, toolActivity, toolActivityOutcome, toolActivityResult } from './tool-activity.js';
import { readUsage } from './usage.js';

type EventOf<Type extends AgentSessionEvent['type']> = Extract<AgentSessionEvent, { type: Type }>;

/** Tells the host what happens in one session, as long as it happens in an execution. */
export class SessionEvents {
  private readonly running = new Map<string, { startedAt: string; activity: ToolActivity }>();
  /** What people read in place of a result that has yet to enter the conversation. */
  private readonly resultLabels = new Map<string, string>();

  constructor(
    private readonly active: () => ActiveExecution | undefined,
    private readonly agentDirectory?: string,
  ) {}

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
        this.endMessage(execution, event.message);
        break;
      case 'tool_execution_start':
        this.startTool(execution, event);
        break;
      case 'tool_execution_end':
        this.endTool(execution, event);
        break;
      case 'turn_end':
        recordTurnOutcome(execution, event.message);
        break;
      case 'entry_appended':
        break;
    }
  };

  private endMessage(execution: ActiveExecution, message: Message): void {
    if (message.role === 'toolResult') {
      const label = this.resultLabels.get(message.toolCallId);
      this.resultLabels.delete(message.toolCallId);
      if (label) execution.recorder?.toolResult(message, label);
      return;
    }
    execution.recorder?.end(message);
    if (message.role !== 'assistant') return;
    execution.trace('response', 'Model response', message);
    const usage = readUsage(message.usage);
    if (usage) execution.send({ type: 'usage', usage });
  }

  private startTool(execution: ActiveExecution, { toolCallId, toolName, args }: EventOf<'tool_execution_start'>): void {
    execution.trace('tool-start', toolName, { callId: toolCallId, arguments: args });
    const startedAt = new Date().toISOString();
    const activity = toolActivity(toolName, args);
    this.running.set(toolCallId, { startedAt, activity });

    const call = callFields(toolCallId, toolName);
    const resource = this.resourceOf(args.path);
    execution.send({
      type: 'tool',
      tool: {
        ...call,
        ...subjectOf(toolName, args),
        ...(resource && { resource }),
        status: 'running',
        startedAt,
        endedAt: null,
      },
    });
    execution.progress(activity.running, { category: activity.category, status: 'running', id: call.callId });
  }

  private endTool(execution: ActiveExecution, event: EventOf<'tool_execution_end'>): void {
    const { toolCallId, toolName, result, isError } = event;
    execution.trace('tool-end', toolName, { callId: toolCallId, result, isError });
    const endedAt = new Date().toISOString();
    const { startedAt = endedAt, activity = toolActivity(toolName, {}) } = this.running.get(toolCallId) ?? {};
    this.running.delete(toolCallId);

    const call = callFields(toolCallId, toolName);
    const status = isError ? 'failed' : 'succeeded';
    execution.send({ type: 'tool', tool: { ...call, status, startedAt, endedAt } });
    const label = toolActivityResult(activity, result, isError);
    const outcome = toolActivityOutcome(result, isError);
    execution.progress(label, { category: activity.category, status: outcome, id: call.callId });
    this.resultLabels.set(toolCallId, label);
    if (isError && (toolName === 'write_output' || toolName === 'render_ui')) execution.send({ type: 'output_error' });
  }

  /** The path, when it is one of the agent's own instructions or skills. */
  private resourceOf(path: unknown): string | undefined {
    if (typeof path !== 'string') return undefined;
    const isOutside = isAbsolute(path) && this.agentDirectory !== undefined;
    const inside = isOutside
      ? relative(this.agentDirectory ?? '', path)
          .split(sep)
          .join('/')
      : path;
    return /^(AGENTS\.md$|skills\/|predefine-skills\/)/.test(inside) ? cutText(inside, { units: 500 }) : undefined;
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
function streamed(part: EventOf<'message_update'>['part'], messageId: string | undefined): OwnEvent {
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

const callFields = (callId: string, name: string): Pick<ToolCallSchema, 'callId' | 'name'> => ({
  callId: cutText(callId, { units: 200 }),
  name: cutText(name, { units: 100 }),
});

/** What tells this call from others of the same tool. */
function subjectOf(
  tool: string,
  args: Readonly<Record<string, unknown>>,
): Pick<ToolCallSchema, 'operation' | 'argumentsHash'> {
  if (tool !== 'ruruvevev') return { argumentsHash: sha256(JSON.stringify(args) ?? 'null') };
  return typeof args.operation === 'string' ? { operation: cutText(args.operation, { units: 100 }) } : {};
}
