import type { VopraAdapter } from '../../connections/service.js';
import { deviceFields } from '../../contracts/network/device-fields.js';
import { Deadline } from '../../kernel/deadline.js';
import { CollectionError } from '../collecting/collection-error.js';
import { collectionText } from '../collecting/collection-text.js';
import { requireSameSession, signedInSession } from '../collecting/vopra-session.js';
import type { DeviceHistory } from './device-history.js';

const LIMIT_MS = 120_000;
const MAX_BYTES = 16 * 2 ** 20;
const INVENTORY = ['device', 'list', '--format', 'json', '--fields', deviceFields.join(',')];

const CANCELLED = 'Collection cancelled.';
const TOO_LONG = 'Collection cancelled or exceeded two minutes.';
const FAILED = 'Device collection failed; check VOPRA availability and collect again with a new key.';

/** One acquisition of the inventory, from its first command until its batch has ended. */
export class Collection {
  readonly #deadline = new Deadline({ timeoutMs: LIMIT_MS, late: new CollectionError(TOO_LONG) });
  /** Never rejects: the batch says what went wrong. */
  readonly ended: Promise<void>;

  constructor(
    private readonly history: DeviceHistory,
    private readonly vopra: VopraAdapter,
    readonly workspace: string,
    readonly id: string,
  ) {
    this.ended = this.#run(this.#deadline.signal);
  }

  cancel(): Promise<void> {
    this.#deadline.end(new CollectionError(CANCELLED));
    return this.ended;
  }

  async #run(signal: AbortSignal): Promise<void> {
    try {
      await this.#acquire(signal);
    } catch (error) {
      const reason = signal.aborted ? signal.reason : error;
      if (!signal.aborted) console.error(`The device collection ${this.id} failed:`, error);
      const words = reason instanceof CollectionError ? reason.message : FAILED;
      await this.history
        .ask(this.workspace, 'fail', this.id, signal.aborted ? 'cancelled' : 'failed', words)
        .catch((reason) => console.error(`The end of the device collection ${this.id} could not be noted:`, reason));
    } finally {
      this.#deadline.release();
    }
  }

  async #acquire(signal: AbortSignal): Promise<void> {
    const { history, vopra, workspace, id } = this;
    const session = await signedInSession(vopra, signal);
    await history.ask(workspace, 'source', id, session.rootUrl, await vopra.inventoryVersion(signal));
    const inventory = await collectionText(vopra.commands, signal, INVENTORY, MAX_BYTES);
    await requireSameSession(vopra, session, signal);
    await history.save(workspace, id, inventory, signal);
  }
}
