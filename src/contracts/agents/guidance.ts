import { z } from 'zod';
import { DigestSchema, UuidSchema } from '../identifiers.js';
import { type Inputs, idsOf } from '../inputs.js';
import { text, trimmedText } from '../text.js';

export const PromptIdSchema = z.string().regex(/^[a-z0-9][a-z0-9._-]{0,63}$/, 'Invalid prompt id');

const agentId = text(1, 80);
const label = trimmedText(1, 160);
const prompt = trimmedText(1, 4_000);
const icon = text(0, 80);

export const changeBase = { agentId, expectedRevision: DigestSchema, promptId: PromptIdSchema };
export const sampleFields = { category: label, title: label.optional(), prompt };

export const GuidanceReadSchema = z.strictObject({ agentId });
export type GuidanceReadSchema = z.output<typeof GuidanceReadSchema>;

export const GuidanceChangeSchema = z.discriminatedUnion('action', [
  z.strictObject({ action: z.literal('add'), ...changeBase, ...sampleFields }),
  z.strictObject({ action: z.literal('edit'), ...changeBase, ...sampleFields }),
  z.strictObject({ action: z.literal('remove'), ...changeBase }),
]);
export type GuidanceChangeSchema = z.output<typeof GuidanceChangeSchema>;

export const GuidanceSuggestSchema = z.strictObject({ agentId, prompt });
export type GuidanceSuggestSchema = z.output<typeof GuidanceSuggestSchema>;

export const GuidanceTitleInput = z.strictObject({ prompt });
export type GuidanceTitleInput = z.output<typeof GuidanceTitleInput>;

export const GuidanceTitleResult = z.object({ title: label });
export type GuidanceTitleResult = z.output<typeof GuidanceTitleResult>;

export const GuidanceRecordSchema = z.strictObject({
  agentId,
  promptId: PromptIdSchema,
  usageId: UuidSchema.describe('Stable sent-message ID. Retrying it does not increase the count twice.'),
});
export type GuidanceRecordSchema = z.output<typeof GuidanceRecordSchema>;

export const GuidanceItemSchema = z.strictObject({ id: PromptIdSchema, title: label.optional(), prompt, icon });
export type GuidanceItemSchema = z.output<typeof GuidanceItemSchema>;

export const GuidanceGroupSchema = z.object({
  title: text(0, 160),
  icon,
  items: z.array(GuidanceItemSchema).max(24),
});
export type GuidanceGroupSchema = z.output<typeof GuidanceGroupSchema>;

/** The sample prompts of an agent and the two that its user sends most. */
export const GuidanceSnapshotSchema = z.object({
  agentId: z.string(),
  revision: z.string().optional(),
  groups: z.array(GuidanceGroupSchema).max(8),
  quickPromptIds: z.array(PromptIdSchema).max(2),
});
export type GuidanceSnapshotSchema = z.output<typeof GuidanceSnapshotSchema>;

export const guidanceInputs = {
  'agents.guidance.read': GuidanceReadSchema,
  'agents.guidance.change': GuidanceChangeSchema,
  'agents.guidance.suggest': GuidanceSuggestSchema,
  'agents.guidance.title': GuidanceTitleInput,
  'agents.guidance.record': GuidanceRecordSchema,
} as const satisfies Inputs;
export const guidanceOperations = idsOf(guidanceInputs);
