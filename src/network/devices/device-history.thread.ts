import type { SnapshotInput } from '../../contracts/network/device-snapshots.js';
import { keepDatabase } from '../../kernel/database/kept-database.js';
import { threadWork } from '../../kernel/threads/thread-work.js';
import * as batches from './batches.js';
import { compare } from './comparison.js';
import { devicesIn } from './inventory.js';
import { ensureQueryIndexes, query } from './question.js';
import * as saved from './saved-devices.js';
import { steps } from './schema.js';

/** Readers go on while devices are being saved. */
const open = keepDatabase(steps, (database) => void database.get('PRAGMA journal_mode = WAL'));

export const work = threadWork({
  async recover(path: string) {
    const database = await open(path);
    if (!database.isReadOnly) batches.recover(database);
  },
  lookup: async (path: string, key: string) => batches.lookup(await open(path), key),
  start: async (path: string, key: string) => batches.start(await open(path), key),
  source: async (path: string, ...source: [id: string, rootUrl: string, torvekVersion: string]) =>
    batches.source(await open(path), ...source),
  fail: async (path: string, ...failure: [id: string, status: 'failed' | 'cancelled', error: string]) =>
    batches.fail(await open(path), ...failure),
  inspect: async (path: string, id: string) => batches.inspect(await open(path), id),
  list: async (path: string, input: SnapshotInput<'devices.snapshots.list'>) => batches.list(await open(path), input),
  devices: async (path: string, input: SnapshotInput<'devices.snapshots.devices'>) =>
    saved.devices(await open(path), input),
  read: async (path: string, input: SnapshotInput<'devices.snapshots.read'>) => saved.read(await open(path), input),

  // These may take long, and are asked in a process of their own.
  async save(path: string, id: string, inventory: string) {
    const devices = devicesIn(inventory);
    const database = await open(path);
    ensureQueryIndexes(database); // while there is little to sort
    batches.finish(database, id, devices);
  },
  async query(path: string, input: SnapshotInput<'devices.snapshots.query'>) {
    const database = await open(path);
    if (!database.isReadOnly) ensureQueryIndexes(database);
    return query(database, input);
  },
  async compare(path: string, input: SnapshotInput<'devices.snapshots.compare'>) {
    return compare(await open(path), input);
  },
});
