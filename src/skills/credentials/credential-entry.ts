import { z } from 'zod';
import { SkillCredentialSchema, USER_LOGIN_CREDENTIAL_ID } from '../../contracts/skills/skills.js';

/** A credential as its file has it. */
export const StoredCredential = SkillCredentialSchema.extend({
  /** Where the secret is: the marker of the system's storage, or the secret itself in the local vault's writing. */
  encryptedSecret: z.string().optional(),
  /** What the secret was given for, when the credential has become one of another type since. */
  secretType: SkillCredentialSchema.shape.type.optional(),
  storedFilePath: z.string().optional(),
});
export type StoredCredential = z.output<typeof StoredCredential>;

/** The user's own sign-in, which needs no entry. */
const userLogin: StoredCredential = {
  id: USER_LOGIN_CREDENTIAL_ID,
  label: 'User logs in when using (CLI / interactive login)',
  type: 'user_login',
  loginWhenNecessary: true,
  loggedIn: true,
  createdAt: '2026-10-28T00:00:00.000Z',
  updatedAt: '2026-10-28T00:00:00.000Z',
};

/** What others may see. Fields that say nothing are left out. */
export function credentialView(entry: StoredCredential): SkillCredentialSchema {
  const fields = Object.entries(SkillCredentialSchema.parse(entry));
  const filled = fields.filter(([, value]) => value !== undefined && value !== '');
  return SkillCredentialSchema.parse(Object.fromEntries(filled));
}

/** A password is no token: a secret of another type counts as none. */
export const secretOf = ({ encryptedSecret, secretType, type }: StoredCredential): string | undefined =>
  secretType === undefined || secretType === type ? encryptedSecret : undefined;

/** The built-in credential has its own id among those of the stored ones. */
export const findCredential = (entries: readonly StoredCredential[], id: string): StoredCredential | undefined =>
  id === USER_LOGIN_CREDENTIAL_ID ? userLogin : entries.find((entry) => entry.id === id);
