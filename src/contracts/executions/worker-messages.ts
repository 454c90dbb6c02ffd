import { z } from 'zod';
import type { AgentContext } from '../agents/agent-context.js';
import { ConversationMessageSchema } from '../agents/conversation-message.js';
import type { Envelope } from '../failure.js';
import { UuidSchema } from '../identifiers.js';
import { CacheRuntimeStateSchema, type CacheSettingsSchema } from '../models/cache.js';
import { ActivitySchema } from './activity.js';
import { TraceEventSchema, UsageSchema } from './analysis.js';
import type { ChatImageSchema } from './attachments.js';
import type { ChatTargetSchema } from './execution.js';
import { type ExecutionMessageSchema, MessageReceiptSchema } from './execution-message.js';
import type { ExecutionOutcomeSchema } from './execution-outcome.js';
import { ToolCallSchema } from './tool-evidence.js';

/** The work itself. One at a time: the host sends the next only after the terminal event of the last. */
export interface StartRequest {
  type: 'start';
  executionId: string;
  target: ChatTargetSchema;
  prompt: string;
  intent: 'conversation' | 'activation';
  images?: ChatImageSchema[];
  profile: ExecutionOutcomeSchema['effective'];
  cache: CacheSettingsSchema;
  workspaceDirectory?: string;
  agentContext?: AgentContext;
}

/** The answer to the event that brought `callId`. It counts only when both ids match what the worker waits for. */
interface Reply {
  executionId: string;
  callId: string;
}

/** What the host tells a worker. The worker trusts it: it is the process that started it. */
export type WorkerRequest =
  /** Keys of model providers by variable, before all else. An environment would show them to every program of the user. */
  | { type: 'credentials'; keys: Readonly<Record<string, string | undefined>> }
  /** The worker will probably be asked to work with this model. */
  | { type: 'prepare'; provider: string; model: string }
  | StartRequest
  /** Answered by a terminal event. An execution that does not run stays as it is. */
  | { type: 'abort'; executionId: string }
  | ({ type: 'input' } & ExecutionMessageSchema)
  | ({ type: 'operation_result'; result: Envelope } & Reply)
  | ({ type: 'output_result'; result: Envelope } & Reply)
  | ({ type: 'ui_preview_result'; result: Envelope } & Reply)
  | ({ type: 'file_access_result'; allowed: boolean } & Reply)
  | ({ type: 'disclosure_result'; allowed: boolean } & Reply)
  | ({ type: 'web_access_result'; allowed: boolean } & Reply)
  | ({ type: 'own_change_result'; allowed: boolean } & Reply)
  /** Ends the requests that keep the prompt cache warm. */
  | { type: 'cache_stop' };

const executionId = UuidSchema;
const messageId = UuidSchema.optional();
const callId = z.string();

export const workerFailureKinds = [
  'credential-missing',
  'credential-rejected',
  'model-unavailable',
  'timeout',
  'runtime-unavailable',
  'failed',
] as const;
export type WorkerFailureKind = (typeof workerFailureKinds)[number];

/**
 * What a worker tells the host. Checked on arrival: extensions of the agent run in the worker too. The content of
 * requests is left to whoever answers them, so that a wrong one gets an answer instead of none.
 */
export const WorkerEventSchema = z.discriminatedUnion('type', [
  /** Comes once, when the worker listens. The host need not wait for it. */
  z.strictObject({ type: z.literal('ready') }),

  z.strictObject({ type: z.literal('progress'), executionId, label: z.string(), activity: ActivitySchema }),
  z.strictObject({
    type: z.literal('conversation'),
    executionId,
    phase: z.enum(['start', 'end']),
    message: ConversationMessageSchema,
  }),
  /** `text` is empty at the start, new text in a delta, all of it at the end. */
  z.strictObject({
    type: z.literal('thinking'),
    executionId,
    messageId,
    phase: z.enum(['start', 'delta', 'end']),
    text: z.string(),
  }),
  z.strictObject({ type: z.literal('text'), executionId, messageId, delta: z.string() }),
  z.strictObject({ type: z.literal('input'), executionId, receipt: MessageReceiptSchema }),

  z.strictObject({ type: z.literal('tool'), executionId, tool: ToolCallSchema }),
  /** A tool that writes or shows results ended in error. */
  z.strictObject({ type: z.literal('output_error'), executionId }),
  z.strictObject({ type: z.literal('trace'), executionId, event: TraceEventSchema }),
  z.strictObject({ type: z.literal('usage'), executionId, usage: UsageSchema }),

  /** "cache_status" and "cache_usage" may come between executions; they name the last one. */
  z.strictObject({ type: z.literal('cache_status'), executionId, state: CacheRuntimeStateSchema }),
  z.strictObject({ type: z.literal('cache_usage'), executionId, entryId: z.string(), usage: UsageSchema }),

  /** Requests: each is answered by the message of the same name that ends in "_result". */
  z.strictObject({
    type: z.literal('operation_request'),
    executionId,
    callId,
    request: z.strictObject({
      operation: z.string(),
      input: z.record(z.string(), z.unknown()),
      idempotencyKey: z.string().optional(),
    }),
  }),
  z.strictObject({
    type: z.literal('output_write'),
    executionId,
    callId,
    input: z.record(z.string(), z.unknown()),
  }),
  z.strictObject({
    type: z.literal('ui_preview'),
    executionId,
    callId,
    preview: z.record(z.string(), z.unknown()),
  }),
  /** Whether the agent may read these files: one answer for all. With `namesOnly`, nobody looks into them. */
  z.strictObject({
    type: z.literal('file_access_request'),
    executionId,
    callId,
    paths: z.array(z.string()),
    namesOnly: z.boolean().optional(),
  }),
  z.strictObject({
    type: z.literal('disclosure_request'),
    executionId,
    callId,
    destination: z.strictObject({ provider: z.string(), model: z.string(), api: z.string(), baseUrl: z.string() }),
  }),

  /** Whether the run may open any address. One that knows of account data opens only those that others have written. */
  z.strictObject({ type: z.literal('web_access_request'), executionId, callId }),
  /** Before a file tool replaces one of the agent's own instructions, skills or scripts: the host keeps what it was. */
  z.strictObject({ type: z.literal('own_change_request'), executionId, callId, path: z.string(), text: z.string() }),

  /** The terminal events: one of them ends every execution. */
  z.strictObject({ type: z.literal('completed'), executionId }),
  z.strictObject({ type: z.literal('cancelled'), executionId }),
  z.strictObject({
    type: z.literal('failed'),
    executionId,
    kind: z.enum(workerFailureKinds).catch('failed'),
    /** For the user, without credentials; may be empty. */
    detail: z.string(),
  }),
]);
export type WorkerEvent = z.output<typeof WorkerEventSchema>;

/** One kind of event: `WorkerEventOf<'tool'>`. */
export type WorkerEventOf<Type extends WorkerEvent['type']> = Extract<WorkerEvent, { type: Type }>;
