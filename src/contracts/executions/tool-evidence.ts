import { z } from 'zod';
import { DigestSchema, UuidSchema } from '../identifiers.js';
import { text } from '../text.js';
import { ExecutionOutcomeSchema } from './execution-outcome.js';

/** One tool call, as the worker reports it when it starts and when it ends. */
export const ToolCallSchema = z.strictObject({
  callId: text(0, 200),
  name: text(0, 100),
  /** The application operation that the call stands for. */
  operation: text(0, 100).optional(),
  /** A file of the agent's own instructions or skills. */
  resource: text(0, 500).optional(),
  /** Tells equal calls from others; the arguments themselves are not kept here. */
  argumentsHash: DigestSchema.optional(),
  status: z.enum(['running', 'succeeded', 'failed']),
  startedAt: z.string(),
  endedAt: z.string().nullable(),
});
export type ToolCallSchema = z.output<typeof ToolCallSchema>;

const agentId = text(0, 80);

/** What an operation of a running agent changed or looked at: enough to find it again, nothing of its content. */
export const OperationEffectSchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('agent-saved'), agentId, name: text(0, 100).optional(), revision: z.int() }),
  z.strictObject({
    kind: z.literal('agent-checked'),
    agentId,
    configurationPassed: z.boolean(),
    ready: z.boolean(),
  }),
  z.strictObject({
    kind: z.literal('trial'),
    agentId,
    executionId: UuidSchema,
    status: ExecutionOutcomeSchema.shape.status,
  }),
  z.strictObject({ kind: z.literal('output-read'), agentId, executionId: UuidSchema }),
]);
export type OperationEffectSchema = z.output<typeof OperationEffectSchema>;

/** A tool call with what became of the operation that it asked for. */
export const ToolEvidenceSchema = ToolCallSchema.extend({
  operationSucceeded: z.boolean().optional(),
  operationError: text(0, 100).optional(),
  effect: OperationEffectSchema.optional(),
});
export type ToolEvidenceSchema = z.output<typeof ToolEvidenceSchema>;
