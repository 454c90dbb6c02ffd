import { z } from 'zod';
import { operationIds } from './catalogue.js';
import { MAX_JSON_BYTES } from './limits.js';

export const OperationIdSchema = z.enum(operationIds);

/** One request, whichever way it comes. Its input is checked by the operation that it names. */
export const RequestSchema = z.strictObject({
  operation: OperationIdSchema,
  input: z.unknown().optional(),
  idempotencyKey: z
    .string()
    .regex(/^[A-Za-z0-9_-]{1,80}$/)
    .optional(),
});
export type Request = z.output<typeof RequestSchema>;

/** The size of a value as it crosses a border: UTF-8 bytes of compact JSON. */
export const jsonBytes = (value: unknown): number => new TextEncoder().encode(JSON.stringify(value)).length;

export const fitsBorder = (value: unknown): boolean => jsonBytes(value) <= MAX_JSON_BYTES;
