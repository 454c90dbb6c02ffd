import { z } from 'zod';
import { DigestSchema, UuidSchema } from '../identifiers.js';
import { type Family, LONG_WAIT_MS } from '../operation.js';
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

export const GuidanceSuggestionSchema = z.strictObject({ category: z.string().nullable() });
export type GuidanceSuggestionSchema = z.output<typeof GuidanceSuggestionSchema>;

export const GuidanceRecordedSchema = z.strictObject({
  agentId: z.string(),
  quickPromptIds: z.array(z.string()).max(2),
});
export type GuidanceRecordedSchema = z.output<typeof GuidanceRecordedSchema>;

const errors = [
  'AGENT_NOT_FOUND',
  'AGENT_CONFLICT',
  'AGENT_INVALID',
  'AGENT_PROTECTED',
  'AGENT_STORAGE_FAILED',
] as const;
const needs = ['workspace', 'selections'] as const;
const usersOnly = { refuse: 'Manage prompt examples from the application or CLI.' } as const;

export const guidance = {
  'agents.guidance.read': {
    summary:
      "Read an Agent's prompt examples in their categories, and the ids of the two that are sent most. They come from its help/prompts.yaml; without that file, from the examples that ship with a system Agent, or from the saved task and the purpose of a user Agent, which may have neither. Among equal counts the order of the file decides. Choosing an example only fills a draft: it grants no tool and runs nothing. A broken file is reported, for the user to mend.",
    mutation: false,
    agents: 'allowed',
    shows: 'texts',
    needs,
    input: GuidanceReadSchema,
    reply: GuidanceSnapshotSchema,
    errors,
    examples: [`ruruvevev call agents.guidance.read '{"agentId":"dar-idovad"}'`],
  },
  'agents.guidance.change': {
    summary:
      "Add, rewrite, move or remove one prompt example in the Agent's help/prompts.yaml. Pass the revision that you have read, and keep the promptId of an example that you edit. After a conflict, read the examples again.",
    mutation: true,
    changes: 'texts',
    agents: usersOnly,
    shows: 'agents',
    needs,
    input: GuidanceChangeSchema,
    reply: GuidanceSnapshotSchema,
    errors,
    examples: [
      `ruruvevev call agents.guidance.change '{"agentId":"dar-idovad","action":"remove","promptId":"daily-plan","expectedRevision":"0000000000000000000000000000000000000000000000000000000000000000"}'`,
    ],
  },
  'agents.guidance.suggest': {
    summary:
      'Ask the hosted chooser, when it is switched on, which existing category a prompt example belongs to. It gets the prompt and the names of the categories, nothing else. Null leaves the choice to the user, who confirms any answer before a change is made.',
    mutation: false,
    agents: usersOnly,
    shows: 'nothing',
    needs,
    input: GuidanceSuggestSchema,
    reply: GuidanceSuggestionSchema,
    errors,
    examples: [`ruruvevev call agents.guidance.suggest '{"agentId":"dar-idovad","prompt":"Plan my week"}'`],
  },
  'agents.guidance.title': {
    summary:
      'Propose a short title for a prompt example, in the language of the prompt. The low model profile writes it, which needs a provider. The user reviews it before it is saved.',
    mutation: false,
    agents: usersOnly,
    shows: 'nothing',
    needs,
    patience: LONG_WAIT_MS,
    input: GuidanceTitleInput,
    reply: GuidanceTitleResult,
    errors: [...errors, 'PROVIDER_CREDENTIAL_MISSING', 'EXECUTION_FAILED', 'RUNTIME_UNAVAILABLE'],
    examples: [`ruruvevev call agents.guidance.title '{"prompt":"Plan my week"}'`],
  },
  'agents.guidance.record': {
    summary:
      'Count one use of a prompt example, once the chat request that carries it has been accepted. No message is sent. The counts belong to this Agent in this workspace and stand apart from the examples. A usageId among the 512 latest counts nothing more. An example that no longer exists is refused: read the examples again.',
    mutation: true,
    agents: { refuse: 'Prompt usage is recorded by the user application after a selected prompt is sent.' },
    shows: 'nothing',
    needs,
    input: GuidanceRecordSchema,
    reply: GuidanceRecordedSchema,
    errors,
    examples: [
      `ruruvevev call agents.guidance.record '{"agentId":"dar-idovad","promptId":"executive-assistant","usageId":"00000000-0000-4000-8000-000000000001"}'`,
    ],
  },
} as const satisfies Family;
