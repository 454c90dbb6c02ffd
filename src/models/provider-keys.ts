import { mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';
import { z } from 'zod';
import { atomicFile, moveOver, sweepStaged } from '../kernel/atomic-file.js';
import { CodedError, failedWith } from '../kernel/errors.js';
import { readRegularFile } from '../kernel/regular-file.js';
import { SerialQueue } from '../kernel/serial-queue.js';
import type { SecretStorage } from '../platform/desktop.js';
import { type KeyProvider, keyVariable } from './provider-credentials.js';

const MAX_BYTES = 2 ** 20;
export const KEYS_UNREADABLE = 'Existing keys could not be read. Restore secure storage and restart.';

/** Why a key was not saved, with a detail that tells the user the way out. */
export class KeyStorageError extends CodedError<'unavailable' | 'unreadable'> {}

/** The API keys that were saved in the application, encrypted in one file. They are read at the start only. */
export class ProviderKeys {
  /** As the file has it: entries that this version does not know stay in it. */
  #keys: Readonly<Record<string, unknown>> = {};
  #unreadable = false;
  readonly #queue = new SerialQueue();

  constructor(
    readonly path: string,
    private readonly storage: SecretStorage,
  ) {}

  /** Keys that cannot be read are left out, and kept as they are: the application goes on with the other sources. */
  async load(): Promise<void> {
    try {
      await sweepStaged(this.path);
      const file = await readRegularFile(this.path, MAX_BYTES);
      if (!file) return;
      if (!(await this.storage.available())) throw new KeyStorageError('unavailable', 'Secure storage is unavailable.');
      this.#keys = keysFrom(await this.storage.decrypt(file.bytes));
    } catch (error) {
      console.error(`${this.path} cannot be read. Its keys are not used:`, error);
      this.#unreadable = !(failedWith(error, 'other-key') && (await this.#putAside()));
    }
  }

  /** Keys that were saved with the keychain of another computer must not keep the user from saving them here. */
  #putAside(): Promise<boolean> {
    return moveOver(this.path, `${this.path}.${Date.now()}.aside`).then(
      () => true,
      () => false,
    );
  }

  get unreadable(): boolean {
    return this.#unreadable;
  }

  get(provider: KeyProvider): string | undefined {
    const key = this.#keys[provider];
    return typeof key === 'string' && key.trim() ? key : undefined;
  }

  has(provider: KeyProvider): boolean {
    return this.get(provider) !== undefined;
  }

  save(provider: KeyProvider, apiKey: string): Promise<void> {
    return this.#queue.run(async () => {
      if (!(await this.storage.available())) {
        throw new KeyStorageError(
          'unavailable',
          `Secure storage is unavailable. Set ${keyVariable[provider]} in the environment or in the data folder's ".env", then restart.`,
        );
      }
      if (this.#unreadable) throw new KeyStorageError('unreadable', KEYS_UNREADABLE);
      const keys = { ...this.#keys, [provider]: apiKey };
      await mkdir(dirname(this.path), { recursive: true, mode: 0o700 });
      // Durable, because the plain copy of the key is removed next.
      await atomicFile(this.path, await this.storage.encrypt(JSON.stringify(keys)), { named: true, durable: true });
      this.#keys = keys;
    });
  }
}

function keysFrom(text: string): Record<string, unknown> {
  let stored: unknown;
  try {
    stored = JSON.parse(text);
  } catch {
    throw new Error('What was decrypted is no JSON.'); // the parser's own message would quote the keys
  }
  return z.record(z.string(), z.unknown()).parse(stored);
}
