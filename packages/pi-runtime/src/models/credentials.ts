import { isRecord } from '../json.js';
import { withFileLock } from './file-lock.js';
import { readPrivateJson, writePrivateJson } from './private-file.js';

export interface OauthCredential {
  readonly type: 'oauth';
  readonly access: string;
  readonly refresh: string;
  /** When the access token ends, in milliseconds since 1970; it is used as it is when that is not known. */
  readonly expires?: number;
  readonly accountId?: string;
}
export type Credential = OauthCredential | { readonly type: 'api_key'; readonly key: string };

/** The fields that an entry of each type needs. */
const NEEDED = new Map([
  ['oauth', ['access', 'refresh']],
  ['api_key', ['key']],
]);

/** What `auth.json` holds for a provider. Reads the file at each call: other processes write it too. */
export async function readStoredCredential(provider: string, authPath: string): Promise<Credential | undefined> {
  const entries = await readEntries(authPath);
  if (!Object.hasOwn(entries, provider)) return undefined;
  const entry = isRecord(entries[provider]) ? entries[provider] : {};
  const wrong = NEEDED.get(String(entry.type))?.filter((field) => !entry[field] || typeof entry[field] !== 'string');
  if (wrong?.length === 0) return entry as unknown as Credential;
  throw new Error(`${authPath} is damaged at "${provider}": ${wrong?.join(', ') ?? 'type'}. Sign in again.`);
}

/** Replaces one entry, or removes it, and leaves the others as they are. */
export async function storeCredential(provider: string, authPath: string, credential?: Credential): Promise<void> {
  await withFileLock(authPath, () => replaceEntry(provider, authPath, credential));
}

/**
 * Renews an entry while no other process does. A refresh token works once, so the entry is read again first: another
 * process may just have used it, and then its result is taken.
 */
export async function renewCredential(
  provider: string,
  authPath: string,
  isStale: (credential: OauthCredential) => boolean,
  renew: (credential: OauthCredential) => Promise<OauthCredential>,
): Promise<OauthCredential | undefined> {
  const credential = await withFileLock(authPath, async () => {
    const current = await readStoredCredential(provider, authPath);
    if (current?.type !== 'oauth' || !isStale(current)) return current;
    const next = await renew(current);
    await replaceEntry(provider, authPath, next);
    return next;
  });
  return credential?.type === 'oauth' ? credential : undefined;
}

async function replaceEntry(provider: string, authPath: string, credential?: Credential): Promise<void> {
  const { [provider]: replaced, ...others } = await readEntries(authPath);
  if (credential || replaced !== undefined)
    await writePrivateJson(authPath, credential ? { ...others, [provider]: credential } : others);
}

async function readEntries(authPath: string): Promise<Record<string, unknown>> {
  const value = (await readPrivateJson(authPath)) ?? {};
  if (isRecord(value)) return value;
  throw new Error(`${authPath} is damaged: it must hold one object. Mend it or move it away.`);
}
