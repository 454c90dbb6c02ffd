import { z } from 'zod';
import { withFileLock } from './file-lock.js';
import { readPrivateJson, writePrivateJson } from './private-file.js';

const OauthCredential = z.looseObject({
  type: z.literal('oauth'),
  access: z.string().min(1),
  refresh: z.string().min(1),
  /** When the access token ends, in milliseconds since 1970; it is used as it is when that is not known. */
  expires: z.number().optional(),
});
export type OauthCredential = z.output<typeof OauthCredential>;

const Credential = z.discriminatedUnion('type', [
  OauthCredential,
  z.looseObject({ type: z.literal('api_key'), key: z.string().min(1) }),
]);
export type Credential = z.output<typeof Credential>;

/** What `auth.json` holds for a provider. Reads the file at each call: other processes write it too. */
export async function readStoredCredential(provider: string, authPath: string): Promise<Credential | undefined> {
  const entries = await readEntries(authPath);
  if (!Object.hasOwn(entries, provider)) return undefined;
  const { data, error } = Credential.safeParse(entries[provider]);
  if (error) throw new Error(`${authPath} is damaged at "${provider}": ${fields(error)}. Sign in again.`);
  return data;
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
  if (typeof value !== 'object' || value === null || Array.isArray(value)) {
    throw new Error(`${authPath} is damaged: it must hold one object. Mend it or move it away.`);
  }
  return { ...value };
}

const fields = (error: z.ZodError) => error.issues.map(({ path }) => path.join('.') || 'type').join(', ');
