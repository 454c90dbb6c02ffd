import { setImmediate as otherWork } from 'node:timers/promises';
import { chunks } from '../kernel/group.js';

/** With thousands under way, clearing up the memory takes longer than the disk. */
const AT_ONCE = 64;

/** Like `Promise.all`, for any number of files. */
export async function partByPart<Item, Result>(
  items: readonly Item[],
  task: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[][] = [];
  for (const part of chunks(items, AT_ONCE)) {
    results.push(await Promise.all(part.map(task)));
    await otherWork();
  }
  return results.flat();
}
