import { z } from 'zod';
import { AgentUpdateSchema } from '../agents/agent-changes.js';
import { ResourcePathSchema } from '../agents/resources.js';
import { UuidSchema } from '../identifiers.js';
import { text, trimmedText } from '../text.js';

const agentId = text(1, 80);
const expectedRevision = z.int().min(1);
const reason = trimmedText(1, 1_200);
const commit = z.string().regex(/^[0-9a-f]{40}$/, 'Invalid commit');
const page = { offset: z.int().min(0).default(0), expectedHash: text(64, 64).optional() };

export const ImprovementSelectSchema = z.strictObject({ agentId, improvementId: UuidSchema });
export type ImprovementSelectSchema = z.output<typeof ImprovementSelectSchema>;

/** A whole new text, or null to remove the file; or edits, each of a passage that occurs once. */
const resourceChange = z.union([
  z.strictObject({ path: ResourcePathSchema, content: text(0, 16_000).nullable() }),
  z.strictObject({
    path: ResourcePathSchema,
    edits: z
      .array(z.strictObject({ oldText: text(1, 3_000), newText: text(0, 3_000) }))
      .min(1)
      .max(20),
  }),
]);

export const ImprovementPrepareSchema = z.strictObject({
  agentId,
  expectedRevision,
  summary: trimmedText(1, 600),
  reason: reason.optional(),
  patch: AgentUpdateSchema.shape.patch.optional(),
  resources: z.array(resourceChange).max(20).default([]),
  trialPrompt: trimmedText(1, 2_000).optional(),
});
export type ImprovementPrepareSchema = z.output<typeof ImprovementPrepareSchema>;

export const ImprovementChangeSchema = ImprovementSelectSchema.extend({ expectedRevision, reason: reason.optional() });
export type ImprovementChangeSchema = z.output<typeof ImprovementChangeSchema>;

export const ImprovementListSchema = z.strictObject({ agentId, offset: page.offset });
export type ImprovementListSchema = z.output<typeof ImprovementListSchema>;

export const ImprovementInspectSchema = ImprovementSelectSchema.extend(page);
export type ImprovementInspectSchema = z.output<typeof ImprovementInspectSchema>;

/** Without a commit, the list of versions. */
export const ImprovementHistorySchema = z.strictObject({ agentId, commit: commit.optional(), ...page });
export type ImprovementHistorySchema = z.output<typeof ImprovementHistorySchema>;

export const ImprovementRestoreSchema = z.strictObject({ agentId, expectedRevision, commit, reason });
export type ImprovementRestoreSchema = z.output<typeof ImprovementRestoreSchema>;

export const ImprovementSummarySchema = z.strictObject({
  id: UuidSchema,
  agentId: z.string(),
  summary: z.string(),
  createdAt: z.string(),
  status: z.enum(['prepared', 'applied', 'rolled-back', 'superseded']),
  active: z.boolean(),
  /** The agent's revision when the proposal was prepared, and now. */
  baseRevision: z.int(),
  currentRevision: z.int(),
  changedFields: z.array(z.string()),
  changedResources: z.array(z.string()),
  hasTrial: z.boolean(),
  trialExecutionIds: z.array(UuidSchema),
  appliedCommit: z.string().nullable().optional(),
  /** Only on the first proposal ever applied to the agent: its state before that. */
  beforeCommit: z.string().nullable().optional(),
});
export type ImprovementSummarySchema = z.output<typeof ImprovementSummarySchema>;
