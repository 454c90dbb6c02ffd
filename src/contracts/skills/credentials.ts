import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { type Family, LONG_WAIT_MS } from '../operation.js';
import { text, trimmedText } from '../text.js';
import { everyoneBarred } from './library.js';
import { SkillCredentialSchema, SkillCredentialTypeSchema } from './skills.js';

/** With an id, the credential that is there gets these fields. */
export const SaveCredentialSchema = z.strictObject({
  id: UuidSchema.optional(),
  label: trimmedText(1, 120),
  type: SkillCredentialTypeSchema,
  account: text(0, 240).optional(),
  password: text(0, 4_000).optional(),
  authUrl: text(0, 1_000).optional(),
  loginCommand: text(0, 500).optional(),
  loginWhenNecessary: z.boolean().optional(),
  accessToken: text(0, 4_000).optional(),
  /** A file to copy. */
  filePath: text(0, 1_000).optional(),
  fileName: text(0, 240).optional(),
  fileContent: text(0, 200_000).optional(),
});
export type SaveCredentialSchema = z.output<typeof SaveCredentialSchema>;

export const CredentialLoginSchema = z.strictObject({
  id: UuidSchema,
  accessToken: text(0, 4_000).optional(),
  openBrowser: z.boolean().optional(),
});
export type CredentialLoginSchema = z.output<typeof CredentialLoginSchema>;

export const CredentialLoginResultSchema = z.object({
  credential: SkillCredentialSchema,
  browserOpened: z.boolean(),
  /** The address to sign in at, or the command that does it. */
  authUrl: z.string(),
});
export type CredentialLoginResultSchema = z.output<typeof CredentialLoginResultSchema>;

/** Whoever signs in to a subscription has three minutes for it in their browser. */
const SIGN_IN_MS = 200_000;

const errors = [] as const;
const example = '00000000-0000-4000-8000-000000000001';

export const skillCredentials = {
  'skills.credentials.list': {
    summary:
      'List saved credentials in Credential Management (account/password, OAuth browser login, and credential files) without exposing secret values.',
    mutation: false,
    agents: 'allowed',
    shows: 'nothing',
    patience: LONG_WAIT_MS,
    input: z.strictObject({}),
    reply: z.object({ items: z.array(SkillCredentialSchema) }),
    errors,
    examples: ["ruruvevev call skills.credentials.list '{}'"],
  },
  'skills.credentials.save': {
    summary:
      'User-only: create or update a credential (account_password, oauth with loginWhenNecessary, or credential_file) in Credential Management.',
    mutation: true,
    agents: everyoneBarred,
    patience: LONG_WAIT_MS,
    secret: true,
    input: SaveCredentialSchema,
    reply: SkillCredentialSchema,
    errors,
    examples: [
      `echo '{"label":"API Account","type":"account_password","account":"user","password":"<password>"}' | ruruvevev call skills.credentials.save --stdin`,
    ],
  },
  'skills.credentials.remove': {
    summary:
      'User-only: remove a credential from Credential Management and clear its binding on any referencing skills without removing those skills.',
    mutation: true,
    agents: everyoneBarred,
    patience: LONG_WAIT_MS,
    input: z.strictObject({ id: UuidSchema }),
    reply: z.object({ removed: z.literal(true), id: UuidSchema }),
    errors,
    examples: [`ruruvevev call skills.credentials.remove '{"id":"${example}"}'`],
  },
  'skills.credentials.login': {
    summary: 'User-only: trigger OAuth browser login or complete OAuth token binding for an oauth credential.',
    mutation: true,
    agents: everyoneBarred,
    patience: SIGN_IN_MS,
    input: CredentialLoginSchema,
    reply: CredentialLoginResultSchema,
    errors,
    examples: [`ruruvevev call skills.credentials.login '{"id":"${example}"}'`],
  },
} as const satisfies Family;
