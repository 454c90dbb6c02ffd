import { z } from 'zod';
import { DigestSchema, UuidSchema } from '../identifiers.js';
import { text } from '../text.js';
import { OutputPathSchema } from './output-result.js';

/** Asked twice: first for the count and a token, then with both `confirm` and the token. */
export const OutputCleanSchema = z.strictObject({
  agentId: text(0, 80)
    .nullable()
    .describe('The group as output.groups names it: an agent, "__removed__", or null for files of no agent.'),
  confirm: z.boolean().default(false),
  token: UuidSchema.optional(),
});
export type OutputCleanSchema = z.output<typeof OutputCleanSchema>;

export const OutputCleanResultSchema = z.strictObject({ count: z.number(), token: z.string(), cleaned: z.boolean() });
export type OutputCleanResultSchema = z.output<typeof OutputCleanResultSchema>;

export const OutputDeleteSchema = z.strictObject({
  path: OutputPathSchema,
  expectedSha256: DigestSchema.describe('Of the file as it was last seen.'),
  confirm: z.literal(true),
});
export type OutputDeleteSchema = z.output<typeof OutputDeleteSchema>;

export const OutputDeleteResultSchema = z.strictObject({
  path: z.string(),
  archivePath: z.string(),
  deleted: z.literal(true),
});
export type OutputDeleteResultSchema = z.output<typeof OutputDeleteResultSchema>;

export const OutputSaveAsSchema = z.strictObject({
  path: OutputPathSchema,
  destination: text(1, 4_096).optional().describe('Absolute path of the copy. Without it the user is asked.'),
});
export type OutputSaveAsSchema = z.output<typeof OutputSaveAsSchema>;

export const OutputSaveAsResultSchema = z.strictObject({ saved: z.boolean(), destination: z.string().nullable() });
export type OutputSaveAsResultSchema = z.output<typeof OutputSaveAsResultSchema>;

export const OutputRevealResultSchema = z.strictObject({ revealed: z.literal(true) });
export type OutputRevealResultSchema = z.output<typeof OutputRevealResultSchema>;
