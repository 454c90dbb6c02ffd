import { z } from 'zod';
import { text, trimmedText } from '../text.js';

const part = '[A-Za-z0-9][A-Za-z0-9_.-]{0,99}';
export const RepositorySchema = z
  .string()
  .regex(new RegExp(`^${part}/${part}$`), 'Use the owner and the name of a repository: owner/name.');

/** What the resources of GitHub are for: those that read, and those that change something. */
export const ghAccess = {
  repository: 'read',
  pulls: 'read',
  issues: 'read',
  pull: 'read',
  issue: 'read',
  commits: 'read',
  'create-issue': 'write',
  'update-issue': 'write',
  'create-pull': 'write',
  'update-pull': 'write',
  comment: 'write',
} as const satisfies Readonly<Record<string, 'read' | 'write'>>;
export type GhResource = keyof typeof ghAccess;
export const GhResourceSchema = z.enum(Object.keys(ghAccess) as [GhResource, ...GhResource[]]);

export const ItemNumberSchema = z.int().min(1).max(2_147_483_647);

export const GhChangeParametersSchema = z.strictObject({
  repository: RepositorySchema,
  number: ItemNumberSchema.optional(),
  title: trimmedText(1, 256).optional(),
  body: text(0, 2_500).optional(),
  state: z.enum(['open', 'closed']).optional(),
  head: text(1, 200).optional(),
  base: text(1, 200).optional(),
});
export type GhChangeParametersSchema = z.output<typeof GhChangeParametersSchema>;
