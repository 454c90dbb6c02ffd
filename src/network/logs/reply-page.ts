import { fitsBorder, jsonBytes } from '../../contracts/request.js';
import { cutText } from '../../kernel/text.js';

/** Puts as many rows into the reply that `page` makes as fit there. */
export function replyPage<Row, Item, Page>(
  rows: readonly Row[],
  show: (row: Row) => Item,
  page: (items: Item[]) => Page,
): Page {
  const items: Item[] = [];
  for (const row of rows) {
    const item = show(row);
    if (!fitsBorder({ ok: true, data: page([...items, item]) })) break;
    items.push(item);
  }
  if (items.length === 0 && rows.length > 0) throw new Error('An item exceeds the response budget.');
  return page(items);
}

const MAX_FIELD_BYTES = 400;

/** Leaves out those of the fields that are long. They are named, so that nobody takes a part for the whole. */
export function withoutLongFields<Item extends object, Field extends keyof Item>(item: Item, fields: readonly Field[]) {
  const omittedFields = fields.filter((field) => jsonBytes(item[field]) > MAX_FIELD_BYTES);
  const told = Object.entries(item).filter(([field]) => !omittedFields.some((omitted) => omitted === field));
  return { ...(Object.fromEntries(told) as Item), omittedFields };
}

export const cutValues = (values: Readonly<Record<string, string>>, characters: number): Record<string, string> =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name, cutText(value, { characters })]));
