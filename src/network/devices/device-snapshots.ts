import type { VopraAdapter } from '../../connections/service.js';
import type {
  SnapshotAnswerSchema,
  SnapshotComparisonSchema,
  SnapshotDetailSchema,
  SnapshotDevicesSchema,
  SnapshotListSchema,
  snapshotBatch,
} from '../../contracts/network/device-records.js';
import type { SnapshotInput } from '../../contracts/network/device-snapshots.js';
import { eitherSignal } from '../../kernel/deadline.js';
import { refused } from '../refusal.js';
import { Collection } from './collection.js';
import { DeviceHistory } from './device-history.js';

const MAX_QUESTIONS = 2;

/** Inventories of the network's devices: collects them one at a time, and tells what they say. */
export class DeviceSnapshots {
  readonly #history = new DeviceHistory();
  readonly #questions = new Set<AbortController>();
  #active: Collection | undefined;
  #isStarting = false;

  /** Answers as soon as the collection has begun. The same key gives the same batch, whatever became of it. */
  async collect(workspace: string, key: string, vopra: VopraAdapter): Promise<snapshotBatch> {
    if (this.#isStarting) throw refused('Collection is starting; retry shortly with the same key.');
    this.#isStarting = true;
    try {
      const known = await this.#history.ask(workspace, 'lookup', key);
      if (known) return known;
      await this.#requireNoneActive();
      const { fresh, batch } = await this.#history.ask(workspace, 'start', key);
      if (fresh) this.#follow(new Collection(this.#history, vopra, workspace, batch.collectionId));
      return batch;
    } finally {
      this.#isStarting = false;
    }
  }

  /** Answers when the collection has stopped. One that this application does not run stays as it is. */
  async cancel(workspace: string, id: string): Promise<snapshotBatch> {
    const active = this.#active;
    if (active?.workspace === workspace && active.id === id) await active.cancel();
    return this.inspect(workspace, id);
  }

  inspect(workspace: string, id: string): Promise<snapshotBatch> {
    return this.#history.ask(workspace, 'inspect', id);
  }

  list(workspace: string, input: SnapshotInput<'devices.snapshots.list'>): Promise<SnapshotListSchema> {
    return this.#history.ask(workspace, 'list', input);
  }

  devices(workspace: string, input: SnapshotInput<'devices.snapshots.devices'>): Promise<SnapshotDevicesSchema> {
    return this.#history.ask(workspace, 'devices', input);
  }

  read(workspace: string, input: SnapshotInput<'devices.snapshots.read'>): Promise<SnapshotDetailSchema> {
    return this.#history.ask(workspace, 'read', input);
  }

  query(workspace: string, input: SnapshotInput<'devices.snapshots.query'>, signal?: AbortSignal) {
    return this.#question<SnapshotAnswerSchema>(signal, (stopping) =>
      this.#history.question(workspace, 'query', input, stopping),
    );
  }

  compare(workspace: string, input: SnapshotInput<'devices.snapshots.compare'>, signal?: AbortSignal) {
    return this.#question<SnapshotComparisonSchema>(signal, (stopping) =>
      this.#history.question(workspace, 'compare', input, stopping),
    );
  }

  isBusy(): boolean {
    return this.#isStarting || this.#active !== undefined || this.#questions.size > 0;
  }

  async close(): Promise<void> {
    for (const question of this.#questions) question.abort();
    await this.#active?.cancel();
    await this.#history.close();
  }

  #follow(collection: Collection): void {
    this.#active = collection;
    void collection.ended.then(() => {
      this.#active = undefined;
    });
  }

  async #requireNoneActive(): Promise<void> {
    const active = this.#active;
    if (!active) return;
    const { status } = await this.inspect(active.workspace, active.id);
    if (status === 'running') {
      throw refused('A collection is active. Inspect or cancel it before starting another.');
    }
    await active.ended; // its batch can be read a moment before
  }

  async #question<Answer>(
    caller: AbortSignal | undefined,
    ask: (signal: AbortSignal) => Promise<Answer>,
  ): Promise<Answer> {
    if (this.#questions.size >= MAX_QUESTIONS) {
      throw refused('Two history queries are active; retry when one finishes.');
    }
    const question = new AbortController();
    this.#questions.add(question);
    try {
      return await ask(eitherSignal(question.signal, caller));
    } finally {
      this.#questions.delete(question);
    }
  }
}
