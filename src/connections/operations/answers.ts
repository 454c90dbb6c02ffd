import { z } from 'zod';
import { agentErrors } from '../../contracts/agents/agents.js';
import { connectionErrors } from '../../contracts/connections/family.js';
import { JSON_PAYLOAD_BUDGET } from '../../contracts/limits.js';
import { type Family, Refusal } from '../../contracts/operation.js';
import { jsonBytes } from '../../contracts/request.js';
import { explaining, type ServedFamily } from '../../contracts/serve.js';
import { sha256 } from '../../kernel/json.js';
import { listPage } from '../../kernel/pages.js';
import { storageFault } from '../../kernel/storage-fault.js';
import { ConnectionError } from '../errors.js';

const PAGE_ITEMS = 10;

/**
 * A page of a list that stands in the reply beside other fields. The cursor holds for this very list, named by `key`: any
 * change in it ends the reading.
 */
export function pageOf<Item>(
  list: readonly Item[],
  { key, cursor, beside = {} }: { key: string; cursor?: string | undefined; beside?: object },
): { items: Item[]; nextCursor: string | null } {
  const digest = sha256(key + JSON.stringify(list)).slice(0, 24);
  const [, offset] = /^[0-9a-f]{24}:(0|[1-9]\d*)$/.exec(cursor || `${digest}:0`) ?? [];
  const start = Number(offset);
  const isCurrent = !cursor || (cursor.startsWith(digest) && start < list.length);
  if (!isCurrent) throw new ConnectionError('conflict');

  const maxBytes = JSON_PAYLOAD_BUDGET - jsonBytes(beside);
  const { items, nextOffset } = listPage(list, { offset: start, limit: PAGE_ITEMS, maxBytes }, (item) => item);
  if (items.length > 0 && jsonBytes(items) > maxBytes) throw new ConnectionError('limit');
  return { items, nextCursor: nextOffset === null ? null : `${digest}:${nextOffset}` };
}

/** The family with every failure as one that its contracts name. */
export const refusingInWords = <F extends Family>(served: ServedFamily<F>): ServedFamily<F> =>
  explaining(refusalOf, served);

/** How files of agents refuse, of which the contracts know nothing. */
const unnamed = agentErrors.filter(
  (code): boolean => !connectionErrors.some((named) => named === code),
) as readonly string[];

function refusalOf(error: unknown): Refusal {
  if (error instanceof Refusal && !unnamed.includes(error.code)) return error;
  if (error instanceof z.ZodError) {
    return new Refusal('INVALID_REQUEST', undefined, [...new Set(error.issues.map(({ path }) => path.join('.')))]);
  }
  return new Refusal('CONNECTION_STORAGE_FAILED', storageFault(error)).because(error);
}
