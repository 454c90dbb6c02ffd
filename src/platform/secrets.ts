import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { CodedError } from '../kernel/errors.js';
import type { SecretStorage } from './desktop.js';

/**
 * `unavailable`: the keychain is missing or locked. `other-key`: it holds another key than the one with which the text
 * was encrypted. `damaged`: the text itself.
 */
export class SecretError extends CodedError<'unavailable' | 'other-key' | 'damaged'> {}

const cipher = 'aes-256-gcm';
const VERSION = 1;
const KEY_BYTES = 32;
const MARK_BYTES = 8;
const IV_BYTES = 12;
const TAG_BYTES = 16;
const HEAD_BYTES = 1 + MARK_BYTES + IV_BYTES + TAG_BYTES;

/** The system may ask the user to open the keychain. */
const UNLOCK_MS = 60_000;
/** How long another program that makes the first key at the same moment may take. */
const RIVAL_MS = 200;

/** One random key lies in the system keychain; the texts are encrypted with it here. */
export class KeychainSecrets implements SecretStorage {
  #key: Promise<Buffer> | undefined;

  constructor(
    private readonly service: string,
    private readonly account = 'secret-storage',
  ) {}

  available(): Promise<boolean> {
    return this.#read().then(
      () => true,
      () => false,
    );
  }

  /** The text behind a version, a mark of the key, the initialisation vector and the tag. */
  async encrypt(text: string): Promise<Buffer> {
    const key = await this.#read();
    const iv = randomBytes(IV_BYTES);
    const encryption = createCipheriv(cipher, key, iv);
    const content = Buffer.concat([encryption.update(text, 'utf8'), encryption.final()]);
    return Buffer.concat([Buffer.of(VERSION), markOf(key), iv, encryption.getAuthTag(), content]);
  }

  async decrypt(bytes: Uint8Array): Promise<string> {
    const key = await this.#read();
    const whole = Buffer.from(bytes);
    const mark = whole.subarray(1, 1 + MARK_BYTES);
    const iv = whole.subarray(1 + MARK_BYTES, HEAD_BYTES - TAG_BYTES);
    const tag = whole.subarray(HEAD_BYTES - TAG_BYTES, HEAD_BYTES);
    if (whole[0] !== VERSION || tag.length < TAG_BYTES) throw damaged();
    if (!mark.equals(markOf(key))) {
      throw new SecretError('other-key', 'The system keychain holds another key than when this secret was saved.');
    }
    try {
      const decryption = createDecipheriv(cipher, key, iv).setAuthTag(tag);
      return Buffer.concat([decryption.update(whole.subarray(HEAD_BYTES)), decryption.final()]).toString('utf8');
    } catch (cause) {
      throw damaged(cause);
    }
  }

  /** Read once; a keychain that was locked is asked again. */
  async #read(): Promise<Buffer> {
    this.#key ??= readKey(this.service, this.account);
    try {
      return await this.#key;
    } catch (cause) {
      this.#key = undefined;
      throw new SecretError('unavailable', 'The system keychain is missing or locked.', [], { cause });
    }
  }
}

async function readKey(service: string, account: string): Promise<Buffer> {
  const { AsyncEntry } = await import('@napi-rs/keyring');
  // On Linux the library would fall back to the kernel's keyring, which forgets everything at the next start.
  const entry = new AsyncEntry(service, account, { linux: { store: 'secret-service' } });
  const limit = () => AbortSignal.timeout(UNLOCK_MS);
  let key = await entry.getSecret(limit());
  if (!key) {
    await entry.setSecret(randomBytes(KEY_BYTES), limit());
    await wait(RIVAL_MS); // the last one written holds for both
    key = await entry.getSecret(limit());
  }
  if (key?.length !== KEY_BYTES) throw new Error('The keychain holds no key of this application.');
  return Buffer.from(key);
}

/** Tells keys apart without telling anything of them. */
const markOf = (key: Buffer): Buffer => createHash('sha256').update(key).digest().subarray(0, MARK_BYTES);

const damaged = (cause?: unknown) => new SecretError('damaged', 'The saved secret is damaged.', [], { cause });
