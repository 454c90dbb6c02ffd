import { type StoredCredential, secretOf } from './credential-entry.js';
import type { LocalVault } from './local-vault.js';

/** The system's encrypted storage, as far as credentials need it. */
export interface SystemSecrets {
  /** Null when nothing is stored. */
  get(id: string): Promise<string | null>;
  put(id: string, value: string): Promise<void>;
  remove(id: string): Promise<void>;
}

const IN_SYSTEM = 'connector-secrets';

/** Keeps the secrets of credentials: in the system's storage, and where that refuses, in the vault beside the entries. */
export class CredentialSecrets {
  constructor(
    private readonly system: SystemSecrets,
    private readonly vault: LocalVault,
  ) {}

  /** Gives what the entry has to say of the secret. */
  async put(id: string, value: string): Promise<string> {
    try {
      await this.system.put(id, value);
      return IN_SYSTEM;
    } catch {
      return this.vault.encrypt(value);
    }
  }

  /** Null when there is none that can be read. */
  async get(entry: StoredCredential): Promise<string | null> {
    const secret = secretOf(entry);
    if (secret === undefined) return null;
    return secret === IN_SYSTEM ? this.system.get(entry.id).catch(() => null) : this.vault.decrypt(secret);
  }

  /** The system's storage may hold an earlier secret of an entry that has its own in the vault since. */
  async remove({ id }: StoredCredential): Promise<void> {
    await this.system.remove(id).catch(() => {}); // nothing refers to it any more
  }
}
