import { z } from 'zod';
import { ConnectionBindingsSchema } from '../connections/connection-bindings.js';
import { text } from '../text.js';

/** Relative to the shared output folder. */
export const OutputPathSchema = text(1, 1_024);

/** Who published an output, and the accounts whose data went into it. */
export const OutputAttributionSchema = z.strictObject({
  connectionSources: ConnectionBindingsSchema.optional(),
  source: z.enum(['user', 'agent']),
  agentId: text(0, 80).nullable(),
  executionId: text(0, 80).nullable(),
});
export type OutputAttributionSchema = z.output<typeof OutputAttributionSchema>;

/** Advice about the layout. It stops nothing. */
export const OutputDiagnosticsSchema = z.strictObject({
  status: z.enum(['good', 'needs_polish']),
  warnings: z.array(text(0, 240)).max(8),
});
export type OutputDiagnosticsSchema = z.output<typeof OutputDiagnosticsSchema>;

/** What is known of one published version of an output file. */
export const OutputWriteResultSchema = z.strictObject({
  /** Relative to the shared output folder. */
  path: z.string(),
  revision: z.string(),
  bytes: z.number(),
  sha256: z.string(),
  /** Where the version before it went. */
  archivePath: z.string().nullable(),
  attribution: OutputAttributionSchema,
  writtenAt: z.string(),
  /** Every agent that has written this file, the first one first. */
  contributors: z.array(z.string()).optional(),
  diagnostics: OutputDiagnosticsSchema.optional(),
});
export type OutputWriteResultSchema = z.output<typeof OutputWriteResultSchema>;
