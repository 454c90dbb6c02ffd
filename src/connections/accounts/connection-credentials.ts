import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { z } from 'zod';
import { UuidSchema } from '../../contracts/identifiers.js';
import { text } from '../../contracts/text.js';
import { atomicFile, sweepStaged } from '../../kernel/atomic-file.js';
import { CodedError } from '../../kernel/errors.js';
import { KeyedQueue } from '../../kernel/keyed-queue.js';
import { readRegularFile } from '../../kernel/regular-file.js';
import type { SecretStorage } from '../../platform/desktop.js';

const MAX_BYTES = 131_072;

/** What a provider has given for one signed-in account. */
export const ConnectionCredentialSchema = z.strictObject({
  clientId: text(1, 500),
  accessToken: text(1, 16_384),
  refreshToken: text(1, 16_384),
  expiresAt: z.int().min(0),
  scopes: z.array(text(1, 500)).max(100),
  accountEmail: z.email().max(320).optional(),
  /** Who is signed in, whatever the address is called. */
  subject: text(1, 500),
});
export type ConnectionCredentialSchema = z.output<typeof ConnectionCredentialSchema>;

export class CredentialStorageError extends CodedError<
  'secure-storage-unavailable' | 'credential-unreadable' | 'credential-save-failed'
> {}

/** The tokens of accounts that sign in through their provider: one encrypted file for each, and one queue. */
export class ConnectionCredentials {
  readonly #queue = new KeyedQueue();

  constructor(
    private readonly folder: string,
    private readonly storage: SecretStorage,
  ) {}

  available(): Promise<boolean> {
    return this.storage.available();
  }

  /** Null when the account has none. */
  async get(id: string): Promise<ConnectionCredentialSchema | null> {
    return this.#inTurn(id, (path) => this.#read(path));
  }

  async put(id: string, credential: ConnectionCredentialSchema): Promise<void> {
    await this.#inTurn(id, (path) => this.#write(path, credential));
  }

  /** Works without secret storage too: deleting needs no key. */
  async remove(id: string): Promise<void> {
    await this.#inTurn(id, (path) => this.#delete(path));
  }

  /**
   * Reads, renews and keeps in one turn, so that nobody renews a token that another caller has just replaced. Null keeps
   * none.
   */
  async use<Kept extends ConnectionCredentialSchema | null>(
    id: string,
    update: (current: ConnectionCredentialSchema | null) => Kept | Promise<Kept>,
  ): Promise<Kept> {
    return this.#inTurn(id, async (path) => {
      const current = await this.#read(path);
      const next = await update(current);
      if (!next) await this.#delete(path);
      else if (!isDeepStrictEqual(next, current)) await this.#write(path, next);
      return next;
    });
  }

  async #inTurn<Result>(id: string, task: (path: string) => Promise<Result>): Promise<Result> {
    const path = join(this.folder, `${UuidSchema.parse(id)}.enc`);
    return this.#queue.run(id, () => task(path));
  }

  async #read(path: string): Promise<ConnectionCredentialSchema | null> {
    await this.#requireStorage();
    const unreadable = (cause?: unknown): never => {
      throw new CredentialStorageError('credential-unreadable', '', [], { cause });
    };
    const file = await readRegularFile(path, MAX_BYTES).catch(unreadable);
    if (!file) return null;
    const text = await this.storage.decrypt(file.bytes).catch(unreadable);
    try {
      return ConnectionCredentialSchema.parse(JSON.parse(text));
    } catch {
      return unreadable(); // what a parser says can quote the secret
    }
  }

  async #delete(path: string): Promise<void> {
    try {
      await rm(path, { force: true });
      await sweepStaged(path);
    } catch (cause) {
      throw new CredentialStorageError('credential-save-failed', '', [], { cause });
    }
  }

  async #write(path: string, credential: ConnectionCredentialSchema): Promise<void> {
    await this.#requireStorage();
    const checked = ConnectionCredentialSchema.parse(credential);
    try {
      const encrypted = await this.storage.encrypt(JSON.stringify(checked));
      await mkdir(this.folder, { recursive: true, mode: 0o700 });
      await atomicFile(path, encrypted, { named: true });
    } catch (cause) {
      throw new CredentialStorageError('credential-save-failed', '', [], { cause });
    }
  }

  async #requireStorage(): Promise<void> {
    if (!(await this.storage.available())) throw new CredentialStorageError('secure-storage-unavailable');
  }
}
