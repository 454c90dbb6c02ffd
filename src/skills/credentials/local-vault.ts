import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { atomicFile } from '../../kernel/atomic-file.js';
import { makeFolder } from '../../kernel/make-folder.js';
import { readRegularFile } from '../../kernel/regular-file.js';

const KEY_BYTES = 32;
const VECTOR_BYTES = 12;
const TAG_BYTES = 16;
const algorithm = 'aes-256-gcm';

/** Encrypts texts under a key that lies beside them: for computers whose system keeps no secrets. */
export class LocalVault {
  constructor(private readonly folder: string) {}

  async encrypt(text: string): Promise<string> {
    const vector = randomBytes(VECTOR_BYTES);
    const cipher = createCipheriv(algorithm, await this.#key(), vector);
    const bytes = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
    return [vector, cipher.getAuthTag(), bytes].map((part) => part.toString('hex')).join(':');
  }

  /** Null for what was not encrypted here, or when the key cannot be read. */
  async decrypt(text: string): Promise<string | null> {
    const [vector, tag, bytes] = text.split(':').map((part) => Buffer.from(part, 'hex'));
    if (!vector?.length || !tag?.length || !bytes?.length) return null;
    try {
      const decipher = createDecipheriv(algorithm, await this.#key(), vector, { authTagLength: TAG_BYTES });
      decipher.setAuthTag(tag);
      return Buffer.concat([decipher.update(bytes), decipher.final()]).toString('utf8');
    } catch {
      return null;
    }
  }

  /** A key that is there but cannot be read stays: without it, nothing that it encrypted could ever be read again. */
  async #key(): Promise<Buffer> {
    const path = join(this.folder, '.vault.key');
    const file = await readRegularFile(path, 1_024);
    const stored = Buffer.from(file?.bytes.toString('utf8').trim() ?? '', 'hex');
    if (stored.length === KEY_BYTES) return stored;
    const key = randomBytes(KEY_BYTES);
    await makeFolder(this.folder);
    await atomicFile(path, key.toString('hex'), { named: true, durable: true });
    return key;
  }
}
