import type { ExecutionTextSchema } from '../contracts/executions/execution-history.js';
import { Refusal } from '../contracts/operation.js';
import { Held } from '../kernel/held.js';
import { textPage } from '../kernel/pages.js';
import type { Execution } from './execution.js';

/** Small enough for a reply even when every character needs the longest escape. */
export const OUTPUT_PAGE_UNITS = 900;

/** A place in an answer as it was when its reading began. */
interface Place {
  readonly executionId: string;
  readonly status: Execution['status'];
  readonly text: string;
  readonly truncated: boolean;
  readonly offset: number;
}

/** Gives the answers of executions in pages. */
export class OutputPages {
  readonly #cursors = new Held<Place>();

  read({ id: executionId, status, text, truncated }: Execution, cursor?: string): ExecutionTextSchema {
    const place =
      cursor === undefined ? { executionId, status, text, truncated, offset: 0 } : this.#cursors.find(cursor);
    if (place?.executionId !== executionId) {
      throw new Refusal('INVALID_REQUEST', 'Unknown output cursor or cursor belongs to another execution.');
    }
    const { offset, ...reading } = place;
    const { content, nextOffset, complete } = textPage(place.text, offset, { units: OUTPUT_PAGE_UNITS });
    return {
      ...reading,
      text: content,
      nextCursor: nextOffset === null ? null : this.#cursors.hold({ ...reading, offset: nextOffset }),
      complete,
      totalBytes: Buffer.byteLength(place.text),
    };
  }

  forget(executionId: string): void {
    this.#cursors.forget((place) => place.executionId === executionId);
  }
}
