import { z } from 'zod';
import { ConnectionBindingsSchema } from '../connections/connection-bindings.js';
import { text } from '../text.js';

/** Models read the description. */
export const OutputPathSchema = text(1, 1_024).describe(
  'Path relative to the configured output folder ("output" in the workspace by default), with / separators and without a leading output/. No absolute paths, traversal or links, and nothing in deleted/ or .ruravo/. Up to 240 characters; up to 1024 below removed/, where the user can read and delete files but nobody can write. A file ending in .ui.json is a checked interactive report of at most 32000 characters per write; other JSON files are ordinary output.',
);

/** Word, Excel and PowerPoint: what no page can show. */
export const isOfficePath = (path: string): boolean => /\.(docx|xlsx|pptx)$/i.test(path);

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
  /** Where the version before this one went. */
  archivePath: z.string().nullable(),
  attribution: OutputAttributionSchema,
  writtenAt: z.string(),
  /** Every agent that has written this file, the first one first. */
  contributors: z.array(z.string()).optional(),
  diagnostics: OutputDiagnosticsSchema.optional(),
});
export type OutputWriteResultSchema = z.output<typeof OutputWriteResultSchema>;
