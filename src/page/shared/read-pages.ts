import { ask, type Bridge } from './bridge.js';
import { t } from './language/translate.js';
import type { Data, Input, OperationId } from './operations.js';

/** What pages say of the next one: the host counts by an offset or by a cursor. */
interface Ending {
  nextOffset?: number | null;
  nextCursor?: string | null;
  complete?: boolean;
}
type Text = { content: string; nextOffset: number | null; revision?: unknown; sha256?: string; hash?: string };
type Paged<Page> = { [Id in OperationId]: Data<Id> extends Page ? Id : never }[OperationId];
type PagedId = Paged<{ nextOffset: number | null }> | Paged<{ nextCursor: string | null }>;

interface Options<Page> {
  /** A read that nobody waits for any longer ends with the page under way. */
  signal?: AbortSignal | undefined;
  /** What the next request says of this page, so that the host refuses it when things have changed in between. */
  guard?: (page: Page) => object;
  /** Why the read fails when a page leads nowhere. */
  incomplete?: string | undefined;
}

/**
 * Reads page after page:
 *
 *     for await (const page of pagesOf(api, 'agents.list', {}, { signal })) rows.push(...page.agents);
 */
export async function* pagesOf<Id extends PagedId>(
  api: Bridge,
  operation: Id,
  input: Input<Id>,
  { signal, guard, incomplete }: Options<Data<Id>> = {},
): AsyncGenerator<Data<Id>, void> {
  for (let place: Place | undefined = {}, request = input; place; ) {
    const page: Data<Id> = await ask(api, operation, request);
    signal?.throwIfAborted();
    yield page;
    place = placeAfter(page as Ending, place, incomplete);
    request = { ...(input as object), ...guard?.(page), ...place } as Input<Id>;
  }
}

interface Place {
  offset?: number;
  cursor?: string;
}

/** Nothing after the last page. One that leads back would be read for ever. */
function placeAfter({ nextOffset, nextCursor, complete }: Ending, last: Place, incomplete?: string): Place | undefined {
  const isLast = complete ?? (nextOffset ?? nextCursor ?? null) === null;
  if (isLast) return undefined;
  if (typeof nextOffset === 'number' && nextOffset > (last.offset ?? 0)) return { offset: nextOffset };
  if (nextCursor && nextCursor !== last.cursor) return { cursor: nextCursor };
  throw new Error(incomplete ?? t('The details could not be fully loaded. Please retry.'));
}

/** Joins a text that the host hands out in pieces, all of them of the same state. */
export async function readPages<Id extends Paged<Text>>(
  api: Bridge,
  operation: Id,
  input: Input<Id>,
  signal?: AbortSignal,
  incomplete?: string,
): Promise<string> {
  const guard = (page: unknown) => {
    const { revision, hash, sha256: expectedHash = hash } = page as Text;
    return expectedHash ? { expectedHash } : { expectedRevision: revision };
  };
  let text = '';
  for await (const page of pagesOf(api, operation, input, { signal, guard, incomplete })) {
    text += (page as Text).content;
  }
  return text;
}
