import { remember } from './remember.js';

const MAX_IDS = 100;

function readIds(key: string): string[] | undefined {
  try {
    const ids: unknown = JSON.parse(localStorage.getItem(key) ?? '[]');
    return Array.isArray(ids) ? ids : undefined;
  } catch {
    return undefined; // storage is closed, or somebody else's text is in it
  }
}

/** Items that were used last come first, all others follow by title. */
export function orderRecent<Item extends { id: string; title: string }>(items: readonly Item[], key: string): Item[] {
  const ranks = new Map(readIds(key)?.map((id, rank) => [id, rank]));
  const rank = ({ id }: Item) => ranks.get(id) ?? ranks.size;
  return items.toSorted((a, b) => rank(a) - rank(b) || a.title.localeCompare(b.title));
}

/** What could not be read is left as it is. */
export function rememberRecent(key: string, id: string): void {
  const ids = readIds(key);
  if (ids) remember(key, [id, ...ids.filter((other) => other !== id)].slice(0, MAX_IDS));
}
