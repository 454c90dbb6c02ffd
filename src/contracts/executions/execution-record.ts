import { z } from 'zod';
import { ConnectionBindingsSchema } from '../connections/connection-bindings.js';
import { text } from '../text.js';
import { AnalysisSchema } from './analysis.js';
import { ExecutionOutcomeSchema } from './execution-outcome.js';
import { ToolEvidenceSchema } from './tool-evidence.js';

/** The most of an answer that is kept, in UTF-8 bytes. */
export const MAX_TEXT_BYTES = 64_000;
export const MAX_TOOLS = 500;

/** The file "record.json" of an execution: what it did and produced. */
export const ExecutionRecordSchema = z.strictObject({
  /** The accounts whose data the execution has seen. */
  connectionSources: ConnectionBindingsSchema.optional(),
  /** The execution has only read names, lists or notes in which account data can be. */
  hasHeardOfAccounts: z.literal(true).optional(),
  version: z.literal(1),
  outcome: ExecutionOutcomeSchema,
  text: text(0, MAX_TEXT_BYTES),
  /** Some of the answer was not kept. */
  truncated: z.boolean(),
  tools: z.array(ToolEvidenceSchema).max(MAX_TOOLS),
  toolsTruncated: z.boolean(),
  /** Whether "snapshot.json", what the execution was told, lies beside the record. */
  snapshotReady: z.boolean(),
  analysis: AnalysisSchema.optional(),
});
export type ExecutionRecordSchema = z.output<typeof ExecutionRecordSchema>;

/** Begins the note that tells what an unfinished creation of an agent has already done. Readers look for it in bold. */
export const RECOVERY_MARKER = 'Application recovery summary';
