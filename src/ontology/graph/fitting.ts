import { JSON_PAYLOAD_BUDGET } from '../../contracts/limits.js';
import type { EntityRecordSchema } from '../../contracts/ontology/ontology-records.js';
import { jsonBytes } from '../../contracts/request.js';
import { cutText } from '../../kernel/text.js';

export const fitsReply = (value: unknown): boolean => jsonBytes(value) <= JSON_PAYLOAD_BUDGET;

/** By how many bytes it is too large for a reply. */
export const excessOf = (value: unknown): number => jsonBytes(value) - JSON_PAYLOAD_BUDGET;

/** Takes items from the end of a list while there are more than `least`. Gives the bytes that are still too many. */
export function dropLast(list: unknown[], excess: number, least: number): number {
  let left = excess;
  while (left > 0 && list.length > least) left -= listedBytes(list.pop(), list);
  return left;
}

/** What an item has taken in the list that it has left, with its comma. */
export const listedBytes = (item: unknown, rest: readonly unknown[]): number =>
  jsonBytes(item) + (rest.length > 0 ? 1 : 0);

/** A longer text ends in "...", which counts. */
export const shorten = (text: string, length: number): string =>
  text.length > length ? `${cutText(text, { units: length - 3 })}...` : text;

export interface EntityLimits {
  readonly summary: number;
  readonly aliases: number;
  readonly supersededBy: number;
}

/** A thing without its details. Whoever wants them asks for it alone. */
export const shortenEntity = (entity: EntityRecordSchema, limits: EntityLimits): EntityRecordSchema => ({
  ...entity,
  summary: entity.summary && shorten(entity.summary, limits.summary),
  aliases: entity.aliases.slice(0, limits.aliases),
  attributes: {},
  provenance: null,
  supersededBy: entity.supersededBy.slice(0, limits.supersededBy),
});
