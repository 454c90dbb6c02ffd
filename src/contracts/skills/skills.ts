import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { text } from '../text.js';

/** A skill with this credential uses the user's own sign-in. It is built in; no stored credential has this id. */
export const USER_LOGIN_CREDENTIAL_ID = '00000000-0000-4000-8000-000000000001';

/** Where people sign in to a Codex subscription. A credential for a sign-in in the browser has this address at first. */
export const CODEX_SIGN_IN_PAGE = 'https://auth.openai.com/codex/device';

export const SkillCredentialTypeSchema = z.enum(['user_login', 'account_password', 'oauth', 'credential_file']);
export type SkillCredentialTypeSchema = z.output<typeof SkillCredentialTypeSchema>;

/** What others may see of a credential: reading a stored one through this schema drops its secrets. */
export const SkillCredentialSchema = z.object({
  id: UuidSchema,
  label: z.string(),
  type: SkillCredentialTypeSchema,
  account: z.string().optional(),
  authUrl: z.string().optional(),
  loginCommand: z.string().optional(),
  loginWhenNecessary: z.boolean().optional(),
  loggedIn: z.boolean().optional(),
  fileName: z.string().optional(),
  createdAt: z.string(),
  updatedAt: z.string(),
});
export type SkillCredentialSchema = z.output<typeof SkillCredentialSchema>;

export const SkillCreationMethodSchema = z.enum(['folder', 'cli', 'document', 'api']);
export type SkillCreationMethodSchema = z.output<typeof SkillCreationMethodSchema>;

export const SkillTestReceiptSchema = z.object({
  status: z.enum(['passed', 'failed', 'login_required']),
  profile: z.literal('low'),
  version: z.string().optional(),
  repairProposal: text(0, 12_000).optional(),
  model: z.string().optional(),
  summary: z.string(),
  testedAt: z.string(),
});
export type SkillTestReceiptSchema = z.output<typeof SkillTestReceiptSchema>;

export const LibraryVersionSchema = z.object({
  version: z.string(),
  name: z.string(),
  description: z.string(),
  source: z.string(),
  createdAt: z.string(),
  files: z.number(),
});
export type LibraryVersionSchema = z.output<typeof LibraryVersionSchema>;

/** The last version is the current one. */
export const LibrarySkillSchema = z.object({
  id: UuidSchema,
  enabled: z.boolean(),
  method: SkillCreationMethodSchema.optional(),
  credentialId: UuidSchema.nullable().optional(),
  lastTest: SkillTestReceiptSchema.nullable().optional(),
  versions: z.array(LibraryVersionSchema),
});
export type LibrarySkillSchema = z.output<typeof LibrarySkillSchema>;
