import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { z } from 'zod';
import { canonicalJson } from '../../kernel/json.js';
import { MailError } from './mail-error.js';
import type { SearchPlace } from './server/search.js';

const LIFE_MS = 30 * 60_000;
const PayloadSchema = z.strictObject({ before: z.int(), validity: z.string(), expires: z.number() });

/** Says where searches go on, in texts that hold for the very same question and for this run of the application. */
export class SearchCursors {
  readonly #key = randomBytes(32);

  constructor(private readonly now: () => number) {}

  write(question: unknown, { before, validity }: SearchPlace): string {
    const expires = this.now() + LIFE_MS;
    const payload = Buffer.from(JSON.stringify({ before, validity, expires })).toString('base64url');
    return `${payload}.${this.#sign(question, payload)}`;
  }

  read(question: unknown, cursor: string): SearchPlace {
    const [payload = '', signature = ''] = cursor.split('.');
    const [given, expected] = [Buffer.from(signature), Buffer.from(this.#sign(question, payload))];
    if (given.length !== expected.length || !timingSafeEqual(given, expected)) {
      throw new MailError('Invalid or changed mail cursor. Search again.');
    }
    const { expires, ...place } = PayloadSchema.parse(JSON.parse(Buffer.from(payload, 'base64url').toString()));
    if (expires < this.now()) throw new MailError('Mail cursor expired or mailbox changed. Search again.');
    return place;
  }

  #sign(question: unknown, payload: string): string {
    return createHmac('sha256', this.#key)
      .update(canonicalJson([question, payload]))
      .digest('hex');
  }
}
