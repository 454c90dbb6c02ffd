import { isAbsolute, relative, sep } from 'node:path';
import type { AgentSession, AgentSessionEvent } from '@ulmira/pi-runtime';
import type { ToolCallSchema } from '../contracts/executions/tool-evidence.js';
import { isInside } from '../kernel/canonical-path.js';
import { sha256 } from '../kernel/json.js';
import { cutText } from '../kernel/text.js';
import type { ActiveExecution } from './active-execution.js';
import { outputTools } from './prompt/completed-outputs.js';
import { type ToolActivity, toolActivity, toolActivityOutcome, toolActivityResult } from './tool-activity.js';
import { connectorOperations } from './tools/connector-operations.facts.js';

type Started = Extract<AgentSessionEvent, { type: 'tool_execution_start' }>;
type Ended = Extract<AgentSessionEvent, { type: 'tool_execution_end' }>;

/** Tells the host of the tool calls of one session: what was called, for people and as evidence. */
export class ToolEvents {
  readonly #running = new Map<string, { startedAt: string; activity: ToolActivity }>();
  /** What people read in place of a result that has yet to enter the conversation. */
  readonly #resultLabels = new Map<string, string>();

  constructor(
    private readonly session: Pick<AgentSession, 'agent'>,
    private readonly resourceFolders: readonly string[],
  ) {}

  start(execution: ActiveExecution, { toolCallId, toolName, args }: Started): void {
    execution.trace('tool-start', toolName, { callId: toolCallId, arguments: args });
    const startedAt = new Date().toISOString();
    const activity = toolActivity(toolName, args);
    this.#running.set(toolCallId, { startedAt, activity });

    const call = callFields(toolCallId, toolName);
    const subject = { ...subjectOf(toolName, args), ...this.#resourceOf(args.path) };
    execution.send({ type: 'tool', tool: { ...call, ...subject, status: 'running', startedAt, endedAt: null } });
    execution.progress(activity.running, { category: activity.category, status: 'running', id: call.callId });
  }

  end(execution: ActiveExecution, { toolCallId, toolName, result, isError }: Ended): void {
    execution.trace('tool-end', toolName, { callId: toolCallId, result, isError });
    const endedAt = new Date().toISOString();
    const { startedAt = endedAt, activity = toolActivity(toolName, {}) } = this.#running.get(toolCallId) ?? {};
    this.#running.delete(toolCallId);

    const call = callFields(toolCallId, toolName);
    const status = isError ? 'failed' : 'succeeded';
    execution.send({ type: 'tool', tool: { ...call, status, startedAt, endedAt } });
    const label = toolActivityResult(activity, result, isError);
    const outcome = toolActivityOutcome(result, isError);
    execution.progress(label, { category: activity.category, status: outcome, id: call.callId });
    this.#resultLabels.set(toolCallId, label);
    if (isError && this.#shows(toolName)) execution.send({ type: 'output_error' });
  }

  /** Gives the label once. */
  takeResultLabel(callId: string): string | undefined {
    const label = this.#resultLabels.get(callId);
    this.#resultLabels.delete(callId);
    return label;
  }

  /** Whether the user misses a result when the tool fails. Models also call tools that they only know by name. */
  #shows(toolName: string): boolean {
    return outputTools.has(toolName) && this.session.agent.tools.some(({ name }) => name === toolName);
  }

  /** The path that was given, when it is one of the agent's own instructions or skills. */
  #resourceOf(path: unknown): Pick<ToolCallSchema, 'resource'> {
    if (typeof path !== 'string') return {};
    const folder = isAbsolute(path) ? this.resourceFolders.find((candidate) => isInside(candidate, path)) : undefined;
    const inside = folder === undefined ? path : relative(folder, path).split(sep).join('/');
    const isOwn = /^(AGENTS\.md$|skills\/|predefine-skills\/)/.test(inside);
    return isOwn ? { resource: cutText(inside, { units: 500 }) } : {};
  }
}

const callFields = (callId: string, name: string): Pick<ToolCallSchema, 'callId' | 'name'> => ({
  callId: cutText(callId, { units: 200 }),
  name: cutText(name, { units: 100 }),
});

const operationsOfTools: ReadonlyMap<string, string> = new Map(connectorOperations);

/** What tells this call from others of the same tool. */
function subjectOf(
  tool: string,
  args: Readonly<Record<string, unknown>>,
): Pick<ToolCallSchema, 'operation' | 'argumentsHash'> {
  if (tool !== 'ruruvevev') {
    const operation = operationsOfTools.get(tool);
    return { ...(operation && { operation }), argumentsHash: sha256(JSON.stringify(args) ?? 'null') };
  }
  return typeof args.operation === 'string' ? { operation: cutText(args.operation, { units: 100 }) } : {};
}
