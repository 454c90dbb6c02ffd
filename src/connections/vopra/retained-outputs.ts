import { Refusal } from '../../contracts/operation.js';
import { Held, PagePlaces, readCursor } from '../../kernel/held.js';
import { textPage } from '../../kernel/pages.js';
import type { VopraInput, VopraReply } from '../outside-adapters.js';
import type { ToolEnd } from './torvek.js';

const PAGE = { units: 900 };

const GONE =
  'This output is no longer kept. Inspect the devices instead of repeating a command that may have changed them.';

interface Retained {
  readonly end: ToolEnd;
  readonly places: Readonly<Record<'stdout' | 'stderr', PagePlaces>>;
}

/** What the last commands have written, page by page. */
export class RetainedOutputs {
  readonly #retained = new Held<Retained>({ count: 16 });

  /** Gives the id under which it can be read. */
  keep(end: ToolEnd): string {
    return this.#retained.hold({ end, places: { stdout: new PagePlaces(), stderr: new PagePlaces() } });
  }

  page({ resultId, stream, cursor }: VopraInput<'vopra.cli.output'>): VopraReply<'vopra.cli.output'> {
    const retained = this.#retained.find(resultId);
    if (!retained) throw new Refusal('INVALID_REQUEST', GONE, ['resultId']);
    const { end, places } = retained;
    const { id, offset } = cursor === undefined ? { id: places[stream].id, offset: 0 } : readCursor(cursor);
    if (id !== places[stream].id || !places[stream].has(offset)) {
      throw new Refusal('INVALID_REQUEST', undefined, ['cursor']);
    }
    const { content, nextOffset, complete } = textPage(end[stream].toString(), offset, PAGE);
    return {
      resultId,
      stream,
      content,
      complete,
      totalBytes: end[stream].length,
      nextCursor: places[stream].next(nextOffset),
      truncated: end.status === 'output-limit',
    };
  }
}
