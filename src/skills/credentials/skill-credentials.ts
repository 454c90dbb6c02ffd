import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { z } from 'zod';
import type { CredentialLoginResultSchema, SaveCredentialSchema } from '../../contracts/skills/credentials.js';
import { CODEX_SIGN_IN_PAGE, type SkillCredentialSchema } from '../../contracts/skills/skills.js';
import { JsonStore } from '../../kernel/json-store.js';
import { placeIn } from '../../kernel/moved.js';
import { type CodexToken, isCodexAddress, signInToCodex } from './codex-sign-in.js';
import { type Computer, thisComputer } from './computer.js';
import { credentialView, findCredential, StoredCredential } from './credential-entry.js';
import { CredentialFiles } from './credential-files.js';
import { CredentialSecrets, type SystemSecrets } from './credential-secrets.js';
import { LocalVault } from './local-vault.js';
import { type CredentialEnvironment, credentialEnvironment } from './runtime-environment.js';
import { savedCredential, withSecret } from './save-credential.js';

const NOT_FOUND = 'Credential not found.';

export interface LoginOptions {
  readonly accessToken?: string | undefined;
  /** True unless said otherwise. */
  readonly openBrowser?: boolean | undefined;
}

/** The accounts, tokens and files with which skills sign in. Secrets go in, and out only to the runs that use them. */
export class SkillCredentials {
  readonly #entries: JsonStore<StoredCredential[]>;
  readonly #secrets: CredentialSecrets;
  readonly #files: CredentialFiles;

  constructor(
    folder: string,
    system: SystemSecrets,
    private readonly computer: Computer = thisComputer,
    private readonly codex: typeof signInToCodex = signInToCodex,
  ) {
    const path = join(folder, 'index.json');
    const schema = z.array(StoredCredential.transform((entry) => withPlace(entry, folder)));
    this.#entries = new JsonStore<StoredCredential[]>({ path, schema, initial: () => [], indent: 2 });
    this.#secrets = new CredentialSecrets(system, new LocalVault(folder));
    this.#files = new CredentialFiles(join(folder, 'files'));
  }

  async list(): Promise<{ items: SkillCredentialSchema[] }> {
    return { items: (await this.#entries.read()).map(credentialView) };
  }

  /** Null when there is none with that id. */
  async get(id: string): Promise<SkillCredentialSchema | null> {
    const entry = findCredential(await this.#entries.read(), id);
    return entry ? credentialView(entry) : null;
  }

  save(input: SaveCredentialSchema): Promise<SkillCredentialSchema> {
    const storage = { secrets: this.#secrets, files: this.#files };
    return this.#put(input.id ?? randomUUID(), (present, id) => {
      if (!present && input.id !== undefined) throw new Error(NOT_FOUND);
      return savedCredential(input, present ?? { id, createdAt: new Date().toISOString() }, storage);
    });
  }

  async remove(id: string): Promise<{ removed: true; id: string }> {
    await this.#entries.update(async (entries) => {
      const gone = entries.find((entry) => entry.id === id);
      if (!gone) throw new Error(NOT_FOUND);
      await this.#secrets.remove(gone);
      if (gone.storedFilePath) await this.#files.remove(id).catch(() => {}); // nothing refers to it any more
      return entries.filter((entry) => entry !== gone);
    });
    return { removed: true, id };
  }

  /** Takes a token, or leads the user to where they sign in. Nobody waits for a person in the meantime. */
  async login(
    id: string,
    { accessToken, openBrowser = true }: LoginOptions = {},
  ): Promise<CredentialLoginResultSchema> {
    const entry = findCredential(await this.#entries.read(), id);
    if (!entry) throw new Error(NOT_FOUND);
    const credential = credentialView(entry);
    if (entry.type === 'user_login') {
      const command = entry.loginCommand?.trim() || 'gh auth login';
      const browserOpened = openBrowser && (await this.computer.runInTerminal(command));
      return { credential, browserOpened, authUrl: command };
    }
    if (entry.type !== 'oauth') throw new Error('Only OAuth or User Login credentials support interactive login.');

    const authUrl = entry.authUrl ?? CODEX_SIGN_IN_PAGE;
    const token = accessToken?.trim();
    if (token) return { credential: await this.#signedIn(id, { token }), browserOpened: false, authUrl };
    if (openBrowser && isCodexAddress(authUrl)) return this.#loginToCodex(credential, authUrl);
    return { credential, browserOpened: openBrowser && (await this.computer.openPage(authUrl)), authUrl };
  }

  /** Resolves when every change asked for so far has been saved. */
  settled(): Promise<void> {
    return this.#entries.settled();
  }

  async #loginToCodex(credential: SkillCredentialSchema, address: string): Promise<CredentialLoginResultSchema> {
    let authUrl = address;
    let opening = Promise.resolve(false);
    const token = await this.codex((page) => {
      authUrl = page;
      opening = this.computer.openPage(page);
    });
    const signedIn = token ? await this.#signedIn(credential.id, token) : credential;
    return { credential: signedIn, browserOpened: await opening, authUrl };
  }

  #signedIn(id: string, { token, accountId }: CodexToken): Promise<SkillCredentialSchema> {
    return this.#put(id, async (present) => {
      if (!present) throw new Error(NOT_FOUND);
      return {
        ...present,
        ...(await withSecret(present, token, this.#secrets)),
        ...(accountId && { account: accountId }),
        loggedIn: true,
        updatedAt: new Date().toISOString(),
      };
    });
  }

  /** What a skill that uses the credential finds in its shell. Nothing where there is no such credential. */
  async resolveRuntimeEnv(id: string, skillName: string): Promise<CredentialEnvironment | undefined> {
    const entry = findCredential(await this.#entries.read(), id);
    return entry && credentialEnvironment(entry, await this.#secrets.get(entry), skillName);
  }

  async #put(
    id: string,
    make: (present: StoredCredential | undefined, id: string) => Promise<StoredCredential>,
  ): Promise<SkillCredentialSchema> {
    const entries = await this.#entries.update(async (entries) => {
      const present = entries.find((entry) => entry.id === id);
      const entry = await make(present, id);
      return present ? entries.map((other) => (other === present ? entry : other)) : [...entries, entry];
    });
    const saved = findCredential(entries, id);
    if (!saved) throw new Error(NOT_FOUND);
    return credentialView(saved);
  }
}

/** A data directory can have been moved, with the files of credentials in it. */
const withPlace = (entry: StoredCredential, folder: string): StoredCredential =>
  entry.storedFilePath === undefined
    ? entry
    : { ...entry, storedFilePath: placeIn(join(folder, 'files', entry.id), entry.id, entry.storedFilePath) };
