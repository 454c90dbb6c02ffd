import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { OutputAttributionSchema, OutputPathSchema } from './output-result.js';

const cursor = UuidSchema.optional();

export const OutputReadSchema = z.strictObject({
  path: OutputPathSchema,
  cursor: cursor.describe('The nextCursor of the page before.'),
});
export type OutputReadSchema = z.output<typeof OutputReadSchema>;

/** One page of a text; all else is said of the whole file. */
export const OutputReadResultSchema = z.strictObject({
  path: z.string(),
  text: z.string(),
  sha256: z.string(),
  totalBytes: z.number(),
  nextCursor: z.string().nullable(),
  complete: z.boolean(),
  attribution: OutputAttributionSchema.nullable(),
  revision: z.string().nullable(),
});
export type OutputReadResultSchema = z.output<typeof OutputReadResultSchema>;

export const OutputPreviewSchema = z.strictObject({
  path: OutputPathSchema,
  cursor: cursor.describe('Of the first chunk; it serves for the whole file.'),
  offset: z.int().min(0).default(0).describe('In bytes. The first chunk starts at 0 without a cursor.'),
});
export type OutputPreviewSchema = z.output<typeof OutputPreviewSchema>;

export const OutputPreviewResultSchema = z.strictObject({
  path: z.string(),
  mime: z.string(),
  base64: z.string(),
  totalBytes: z.number(),
  sha256: z.string(),
  cursor: z.string(),
  nextOffset: z.number().nullable(),
  complete: z.boolean(),
  attribution: OutputAttributionSchema.nullable().optional(),
});
export type OutputPreviewResultSchema = z.output<typeof OutputPreviewResultSchema>;

export const OutputStatSchema = z.strictObject({ path: OutputPathSchema });
export type OutputStatSchema = z.output<typeof OutputStatSchema>;

export const OutputStatResultSchema = z.strictObject({ path: z.string(), bytes: z.number(), sha256: z.string() });
export type OutputStatResultSchema = z.output<typeof OutputStatResultSchema>;
