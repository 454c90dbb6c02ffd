import { createHmac, randomBytes } from 'node:crypto';
import { Refusal } from '../../contracts/operation.js';
import { Held } from '../../kernel/held.js';
import { textPage } from '../../kernel/pages.js';
import type { VopraInput, VopraReply } from '../outside-adapters.js';
import type { ToolEnd } from './torvek.js';

const PAGE = { units: 900 };

const GONE =
  'This output is no longer kept. Inspect the devices instead of repeating a command that may have changed them.';

/** What the last commands have written, page by page. */
export class RetainedOutputs {
  readonly #ends = new Held<ToolEnd>({ count: 16 });
  readonly #secret = randomBytes(32);

  /** Gives the id under which it can be read. */
  keep(end: ToolEnd): string {
    return this.#ends.hold(end);
  }

  page({ resultId, stream, cursor }: VopraInput<'vopra.cli.output'>): VopraReply<'vopra.cli.output'> {
    const end = this.#ends.find(resultId);
    if (!end) throw new Refusal('INVALID_REQUEST', GONE, ['resultId']);
    const sign = (offset: number) => {
      const place = JSON.stringify([resultId, stream, offset]);
      return `${offset}.${createHmac('sha256', this.#secret).update(place).digest('base64url')}`;
    };
    const offset = cursor === undefined ? 0 : Number.parseInt(cursor, 10);
    if (cursor !== undefined && cursor !== sign(offset)) throw new Refusal('INVALID_REQUEST', undefined, ['cursor']);

    const { content, nextOffset, complete } = textPage(end[stream].toString(), offset, PAGE);
    return {
      ...{ resultId, stream, content, complete },
      totalBytes: end[stream].length,
      nextCursor: nextOffset === null ? null : sign(nextOffset),
      truncated: end.status === 'output-limit',
    };
  }
}
