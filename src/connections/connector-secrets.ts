import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { UuidSchema } from '../contracts/identifiers.js';
import { Refusal } from '../contracts/operation.js';
import { atomicFile, sweepStaged } from '../kernel/atomic-file.js';
import { readRegularFile } from '../kernel/regular-file.js';
import type { SecretStorage } from '../platform/desktop.js';

const MAX_BYTES = 2 ** 20;

const NO_STORAGE = 'Secure credential storage unavailable';
const refused = (detail: string) => new Refusal('CONNECTION_READ_FAILED', detail);

/** For the user, where a secret cannot be kept. */
export const UNLOCK_KEYRING =
  'Unlock the keyring of this computer, or install one (on Linux GNOME Keyring or KWallet), and try again.';

/** Passwords, tokens and credential files of connections and skills: one encrypted file for each id. */
export class ConnectorSecrets {
  constructor(
    private readonly folder: string,
    private readonly storage: SecretStorage,
  ) {}

  isAvailable(): Promise<boolean> {
    return this.storage.available();
  }

  /** Null when nothing was stored under the id. What is there but cannot be read is a failure, not a missing secret. */
  async get(id: string): Promise<string | null> {
    if (!(await this.isAvailable())) throw refused(`${NO_STORAGE}. ${UNLOCK_KEYRING}`);
    try {
      const file = await readRegularFile(this.#path(id), MAX_BYTES);
      return file ? await this.storage.decrypt(file.bytes) : null;
    } catch (cause) {
      throw refused('Credential unavailable. What was saved cannot be read on this computer: enter it again.').because(
        cause,
      );
    }
  }

  async put(id: string, value: string): Promise<void> {
    await this.#requireStorage();
    const path = this.#path(id);
    await mkdir(this.folder, { recursive: true, mode: 0o700 });
    await atomicFile(path, await this.storage.encrypt(value), { named: true });
  }

  /** Works without secret storage too: deleting needs no key. */
  async remove(id: string): Promise<void> {
    const path = this.#path(id);
    await rm(path, { force: true });
    await sweepStaged(path); // a process killed in the middle of `put` left its copy beside the file
  }

  async #requireStorage(): Promise<void> {
    if (!(await this.isAvailable())) throw new Error(NO_STORAGE);
  }

  #path(id: string): string {
    return join(this.folder, `${UuidSchema.parse(id)}.enc`);
  }
}
