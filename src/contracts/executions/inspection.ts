import { z } from 'zod';
import { DigestSchema, UuidSchema } from '../identifiers.js';
import { type Family, LONG_WAIT_MS } from '../operation.js';
import { text } from '../text.js';

const section = z.enum(['record', 'snapshot', 'pricing', 'diagnostics', 'trace', 'conversation']);

export const ExecutionInspectSchema = z
  .strictObject({
    executionId: UuidSchema,
    section: section.default('record'),
    offset: z.int().min(0).default(0).describe('In UTF-16 units of the section.'),
    expectedHash: text(64, 64).optional(),
    eventIndex: z
      .int()
      .min(0)
      .optional()
      .describe('For the section trace only, which requires it: the eventIndex that the section diagnostics gives.'),
  })
  .refine(({ section, eventIndex }) => (section === 'trace') === (eventIndex !== undefined), {
    path: ['eventIndex'],
    message: 'Choose one event for the section trace, and none for the others.',
  });
export type ExecutionInspectSchema = z.output<typeof ExecutionInspectSchema>;

/** One page of a section. The digest is that of the whole section. */
export const ExecutionSectionSchema = z.strictObject({
  executionId: z.string(),
  section,
  sha256: DigestSchema,
  content: z.string(),
  nextOffset: z.int().nullable(),
  complete: z.boolean(),
  totalBytes: z.int(),
});
export type ExecutionSectionSchema = z.output<typeof ExecutionSectionSchema>;

const phase = z.enum(['started', 'loaded', 'failed', 'cancelled']);

export const ExecutionAuditSchema = z.strictObject({
  agentId: text(1, 100),
  executionId: UuidSchema,
  /** Chosen by the reader for one reading. */
  auditId: UuidSchema,
  phase,
  detail: text(0, 500).optional(),
});
export type ExecutionAuditSchema = z.output<typeof ExecutionAuditSchema>;

/** The path is relative to the agent's folder. */
export const AuditReceiptSchema = z.strictObject({ auditId: UuidSchema, path: z.string() });
export type AuditReceiptSchema = z.output<typeof AuditReceiptSchema>;

/** What a reader of evidence did: one file for each reading. */
export const AuditLogSchema = z.strictObject({
  version: z.literal(1),
  action: z.literal('analyse'),
  auditId: UuidSchema,
  agentId: z.string(),
  executionId: UuidSchema,
  startedAt: z.string(),
  updatedAt: z.string(),
  phase,
  /** Reading asks no model. */
  modelExecution: z.literal(false),
  events: z.array(z.strictObject({ at: z.string(), phase, detail: z.string().optional() })),
});
export type AuditLogSchema = z.output<typeof AuditLogSchema>;

export const inspection = {
  'execution.inspect': {
    summary:
      "Read the evidence of an execution in pages: what it did and with which tools, or the Agent's effective instructions and settings at its start.",
    mutation: false,
    agents: 'allowed',
    shows: 'work',
    patience: LONG_WAIT_MS,
    labels: ['Reading execution evidence…', 'Execution evidence read', 'Could not read execution evidence'],
    input: ExecutionInspectSchema,
    reply: ExecutionSectionSchema,
    errors: ['AGENT_NOT_FOUND', 'AGENT_CONFLICT', 'AGENT_STORAGE_FAILED'],
    constraints: [
      'record: the outcome, the retained text and up to 500 tool summaries, with a flag when there were more. snapshot: the effective resources and configuration of the Agent, the redacted prompt with its hash and size, and the context. pricing: every saved check of official prices. diagnostics: outcome, tools and an index of the traces, without their data. trace: one redacted event by that index; missing evidence is an error, never an empty success. conversation: the redacted prompt and the final answer for display, without tool or provider data and without images; not all that the model was told.',
      'Arguments of file and shell tools are kept as a hash only. Calls of the application keep the operation, its success or failure code, and references to saved Agent revisions, checks, trials and outputs read; never credentials or whole replies. The text of an interrupted Agent creation ends with a summary of such effects, which does not prove that the task succeeded. Newer records hold bounded, redacted traces and the usage that providers reported; what is missing or cut is marked.',
      'All sections are read alike: pass sha256 as expectedHash and nextOffset as offset until complete is true. The record of a running execution changes between pages, which is then refused: begin again. A snapshot never changes.',
      'Evidence is saved before a model works, and an execution succeeds only when its evidence is saved. After a restart, what was running reads as failed, with uncertain effects: check working files and outputs before a retry. A new conversation deletes no evidence and brings no earlier context back.',
    ],
    examples: [`ruruvevev call execution.inspect '{"executionId":"EXECUTION_UUID","section":"snapshot"}'`],
  },
  'execution.audit': {
    summary:
      "Note in the Agent's local log that a reading of evidence has started, loaded, failed or was cancelled. No model is asked, and the evidence stays as it is.",
    mutation: true,
    changes: 'agent',
    agents: 'allowed',
    shows: 'nothing',
    patience: LONG_WAIT_MS,
    input: ExecutionAuditSchema,
    reply: AuditReceiptSchema,
    errors: [],
    examples: [
      `ruruvevev call execution.audit '{"agentId":"dar-idovad","executionId":"EXECUTION_UUID","auditId":"AUDIT_UUID","phase":"started"}'`,
    ],
  },
} as const satisfies Family;
