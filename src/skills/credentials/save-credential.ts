import { basename } from 'node:path';
import type { SaveCredentialSchema } from '../../contracts/skills/credentials.js';
import { CODEX_SIGN_IN_PAGE } from '../../contracts/skills/skills.js';
import { type StoredCredential, secretOf } from './credential-entry.js';
import type { CredentialFiles } from './credential-files.js';
import type { CredentialSecrets } from './credential-secrets.js';

export interface CredentialStorage {
  readonly secrets: Pick<CredentialSecrets, 'put'>;
  readonly files: Pick<CredentialFiles, 'copy' | 'write'>;
}

/** Gives the fields that an entry gets from the user's input; undefined takes one away. */
type Saving = (
  input: SaveCredentialSchema,
  entry: StoredCredential,
  storage: CredentialStorage,
) => Promise<Partial<StoredCredential>>;

const saving: Readonly<Record<StoredCredential['type'], Saving>> = {
  async user_login({ loginCommand, loginWhenNecessary }, entry) {
    return {
      loginCommand: loginCommand?.trim() || entry.loginCommand,
      loginWhenNecessary: loginWhenNecessary ?? entry.loginWhenNecessary ?? true,
      loggedIn: true,
      authUrl: undefined,
      fileName: undefined,
    };
  },

  async account_password({ account: given, password }, entry, { secrets }) {
    const account = (given ?? entry.account ?? '').trim();
    if (!account) throw new Error('Account / username is required for account_password credentials.');
    if (!password && secretOf(entry) === undefined) {
      throw new Error('Password / secret is required for account_password credentials.');
    }
    const secret = password ? await withSecret(entry, password, secrets) : {};
    const others = { authUrl: undefined, loginWhenNecessary: undefined, loggedIn: undefined, fileName: undefined };
    return { ...secret, ...others, account };
  },

  async oauth({ authUrl: given, account, accessToken, loginWhenNecessary }, entry, { secrets }) {
    const authUrl = (given ?? entry.authUrl ?? CODEX_SIGN_IN_PAGE).trim();
    refuseOpenAddress(authUrl);
    const token = accessToken?.trim();
    return {
      ...(token ? await withSecret(entry, token, secrets) : {}),
      authUrl,
      account: account === undefined ? entry.account : account.trim() || undefined,
      loginWhenNecessary: loginWhenNecessary ?? entry.loginWhenNecessary ?? true,
      loggedIn: !!token || secretOf(entry) !== undefined,
      fileName: undefined,
    };
  },

  async credential_file({ filePath, fileName, fileContent }, entry, { files }) {
    const path = filePath?.trim();
    const others = { authUrl: undefined, loginWhenNecessary: undefined, loggedIn: undefined };
    if (path) return { ...others, ...(await files.copy(entry.id, path, fileName)) };
    if (fileContent !== undefined) {
      return { ...others, ...(await files.write(entry.id, fileContent, fileName ?? entry.fileName)) };
    }
    if (!entry.storedFilePath) throw new Error('Choose a credential file or provide credential file content.');
    return { ...others, fileName: entry.fileName ?? basename(entry.storedFilePath) };
  },
};

/** The entry as it is to be saved. Its secret or its file is stored on the way. */
export async function savedCredential(
  input: SaveCredentialSchema,
  present: Pick<StoredCredential, 'id' | 'createdAt'> & Partial<StoredCredential>,
  storage: CredentialStorage,
): Promise<StoredCredential> {
  const { label, type } = input;
  const { encryptedSecret, secretType = present.type } = present;
  const secret = encryptedSecret === undefined ? {} : { secretType };
  const entry = { ...present, ...secret, label, type, updatedAt: new Date().toISOString() };
  return { ...entry, ...(await saving[type](input, entry, storage)) };
}

export async function withSecret(
  { id, type }: StoredCredential,
  secret: string,
  secrets: CredentialStorage['secrets'],
): Promise<Partial<StoredCredential>> {
  return { encryptedSecret: await secrets.put(id, secret), secretType: type };
}

function refuseOpenAddress(address: string): void {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  if (!url) throw new Error('OAuth login URL must be a valid HTTPS URL.');
  const isLocal = url.protocol === 'http:' && ['localhost', '127.0.0.1'].includes(url.hostname);
  if (url.protocol !== 'https:' && !isLocal) throw new Error('OAuth login URL must use HTTPS.');
}
