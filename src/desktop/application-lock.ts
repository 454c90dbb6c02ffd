import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { z } from 'zod';
import { UNLOCK_FIRST } from '../contracts/desktop/page-bridge.js';
import { Refusal } from '../contracts/operation.js';
import { JsonStore } from '../kernel/json-store.js';
import { SerialQueue } from '../kernel/serial-queue.js';

const Verifier = z.strictObject({
  salt: z.string().regex(/^[0-9a-f]{32}$/),
  hash: z.string().regex(/^[0-9a-f]{128}$/),
});
type Verifier = z.output<typeof Verifier>;

const derive = promisify<string, string, number, { N: number; r: number; p: number }, Buffer>(scrypt);

/** The salt goes in as its hexadecimal text, not as the bytes that it spells: saved passwords depend on it. */
const keyOf = (password: string, salt: string): Promise<Buffer> =>
  derive(password, salt, 64, { N: 16_384, r: 8, p: 1 });

const refuse = (detail: string): never => {
  throw new Refusal('INVALID_REQUEST', detail);
};

/** The optional application password. It guards the windows; it encrypts nothing. */
export class DesktopLock {
  readonly #file: JsonStore<Verifier | null>;
  readonly #queue = new SerialQueue();
  #verifier: Verifier | null = null;
  #locked = false;
  #failures = 0;
  #retryAt = 0;

  constructor(
    path: string,
    /** Only goes forward: somebody may change the time of the computer. */
    private readonly clock: () => number = () => performance.now(),
  ) {
    this.#file = new JsonStore({ path, schema: Verifier.nullable(), initial: () => null });
  }

  /** Call once, before the first window. With a password the application starts locked. */
  async load(): Promise<void> {
    this.#verifier = await this.#file.read();
    this.#locked = this.passwordSet;
  }

  get locked(): boolean {
    return this.#locked;
  }

  get passwordSet(): boolean {
    return this.#verifier !== null;
  }

  /** 0 when a password may be tried now. */
  get retryAfterSeconds(): number {
    return Math.max(0, Math.ceil((this.#retryAt - this.clock()) / 1_000));
  }

  lock(): void {
    if (!this.passwordSet) refuse('Set an application password first.');
    this.#locked = true;
  }

  unlock(password: string): Promise<void> {
    return this.#queue.run(async () => {
      await this.#verify(password);
      this.#locked = false;
    });
  }

  /** Sets, replaces or, with null, removes the password. The current one counts only when there is one. */
  change(currentPassword: string, newPassword: string | null): Promise<void> {
    return this.#queue.run(async () => {
      if (this.#locked) refuse(UNLOCK_FIRST);
      await this.#verify(currentPassword);
      const next = newPassword === null ? null : await verifierOf(newPassword);
      this.#verifier = await this.#file.update(() => next);
      if (next === null) this.#locked = false; // `lock` may have run meanwhile, and nothing could open it again
    });
  }

  /** Each wrong password doubles the wait for the next attempt, up to a minute. Attempts during the wait don't count. */
  async #verify(password: string): Promise<void> {
    if (this.retryAfterSeconds > 0) refuse('Too many attempts. Wait before trying again.');
    if (!this.#verifier) return;
    const { salt, hash } = this.#verifier;
    if (!timingSafeEqual(await keyOf(password, salt), Buffer.from(hash, 'hex'))) {
      this.#retryAt = this.clock() + Math.min(60_000, 1_000 * 2 ** Math.min(this.#failures, 6));
      this.#failures++;
      refuse('Incorrect application password.');
    }
    this.#failures = 0;
    this.#retryAt = 0;
  }
}

async function verifierOf(password: string): Promise<Verifier> {
  const salt = randomBytes(16).toString('hex');
  return { salt, hash: (await keyOf(password, salt)).toString('hex') };
}
