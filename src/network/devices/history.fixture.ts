import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { type SnapshotInput, snapshotInputs } from '../../contracts/network/device-snapshots.js';
import { openDatabase } from '../../kernel/database/database.js';
import { finish, source, start } from './batches.js';
import { devicesIn } from './inventory.js';
import { steps } from './schema.js';

export const macOf = (number: number): string => `02-00-00-00-00-${number.toString(16).padStart(2, '0').toUpperCase()}`;

/** An empty history. `collect` saves such devices as a complete batch and gives its id. */
export async function openHistory() {
  const folder = mkdtempSync(join(tmpdir(), 'history-'));
  const path = join(folder, '.ruravo-history', 'history.sqlite');
  const database = await openDatabase(path, steps);
  onTestFinished(() => {
    database.close();
    rmSync(folder, { recursive: true });
  });
  let count = 0;
  const begin = () => start(database, `user:${++count}`).batch.collectionId;
  const collect = (devices: readonly object[], root = 'https://root.test/') => {
    const id = begin();
    source(database, id, root, 'torvek 3');
    finish(database, id, devicesIn(JSON.stringify(devices)));
    return id;
  };
  return { path, database, begin, collect };
}

/** The input as a caller's would arrive, with its defaults. */
export const input = <Id extends keyof typeof snapshotInputs>(id: Id, given: object): SnapshotInput<Id> =>
  snapshotInputs[id].parse(given) as SnapshotInput<Id>;

/** All pages of a reading, with a limit against one that has no end. */
export function pagesOf<Page extends { nextCursor: string | null }>(read: (cursor?: string) => Page): Page[] {
  const pages = [read()];
  for (let next = pages[0]?.nextCursor; next && pages.length < 100; next = pages.at(-1)?.nextCursor)
    pages.push(read(next));
  return pages;
}
