import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';

import type { SecretStorage } from '../../src/platform/desktop.js';

/** Secret storage with a key of its own, as a system's keychain would give it. Change `usable` to take it away. */
export class TestSecretStorage implements SecretStorage {
  usable = true;
  readonly #key = randomBytes(32);

  async available(): Promise<boolean> {
    return this.usable;
  }

  async encrypt(text: string): Promise<Buffer> {
    const nonce = randomBytes(12);
    const cipher = createCipheriv('aes-256-gcm', this.#key, nonce);
    const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
    return Buffer.concat([nonce, cipher.getAuthTag(), sealed]);
  }

  async decrypt(bytes: Uint8Array): Promise<string> {
    const decipher = createDecipheriv('aes-256-gcm', this.#key, bytes.subarray(0, 12));
    decipher.setAuthTag(bytes.subarray(12, 28));
    return Buffer.concat([decipher.update(bytes.subarray(28)), decipher.final()]).toString('utf8');
  }
}
