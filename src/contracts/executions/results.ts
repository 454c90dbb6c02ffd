import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import type { Family } from '../operation.js';
import { OutputWriteResultSchema } from '../outputs/output-result.js';
import { UiPreviewSchema } from '../outputs/ui-preview.js';
import { text } from '../text.js';

const agentId = text(1, 100);
const executionId = UuidSchema;

/** Something that an execution has shown: a preview that nobody has saved yet, or a file. */
export const ResultItemSchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('preview'), preview: UiPreviewSchema }),
  z.strictObject({ kind: z.literal('output'), output: OutputWriteResultSchema }),
]);
export type ResultItemSchema = z.output<typeof ResultItemSchema>;

export const ResultReadSchema = z.strictObject({ agentId, executionId, offset: z.int().min(0).default(0) });
export type ResultReadSchema = z.output<typeof ResultReadSchema>;

export const ResultPageSchema = z.strictObject({
  items: z.array(ResultItemSchema).max(1),
  nextOffset: z.int().nullable(),
  /** How many files are left out because the execution has written too many. They are the oldest. */
  omitted: z.int().min(1).optional(),
});
export type ResultPageSchema = z.output<typeof ResultPageSchema>;

export const ResultSaveSchema = z.strictObject({ agentId, executionId, previewId: text(1, 240) });
export type ResultSaveSchema = z.output<typeof ResultSaveSchema>;

const usersOnly = { refuse: 'Conversation selection and retention belong to the user application.' } as const;

export const results = {
  'sessions.results': {
    summary:
      "Read one result card of an execution in the Agent's selected conversation: a preview that it has shown, or a file that it has written.",
    mutation: false,
    agents: usersOnly,
    shows: 'conversations',
    needs: ['workspace'],
    input: ResultReadSchema,
    reply: ResultPageSchema,
    errors: [],
    examples: [`ruruvevev call sessions.results '{"agentId":"dar-idovad","executionId":"EXECUTION_UUID"}'`],
  },
  'sessions.saveResult': {
    summary: 'Save a preview to the output folder, once. Saved again, it answers with the same file.',
    mutation: true,
    agents: usersOnly,
    shows: 'nothing',
    needs: ['workspace'],
    input: ResultSaveSchema,
    reply: OutputWriteResultSchema,
    errors: [],
    examples: [
      `ruruvevev call sessions.saveResult '{"agentId":"dar-idovad","executionId":"EXECUTION_UUID","previewId":"<id of the preview>"}'`,
    ],
  },
} as const satisfies Family;
