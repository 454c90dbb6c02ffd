import {
  type ChangeExecuteSchema,
  type ChangePrepareSchema,
  ChangeSchema,
} from '../../contracts/connections/changes.js';
import { Refusal } from '../../contracts/operation.js';
import type { Accounts } from '../accounts/accounts.js';
import type { ConnectionStore } from '../accounts/connection-store.js';
import { ConnectionError, ConnectionReadError } from '../errors.js';
import { found } from '../evidence.js';
import { withRoomForChange } from './full-lists.js';
import { type OwnTransports, ownTransport } from './readers.js';
import type { ConnectionResults } from './results.js';

export type Receipt = NonNullable<ChangeSchema['receipt']>;
/** What a change would use of its connector. */
export type ChangeDeclaration = Pick<ChangeSchema, 'definitionHash' | 'capabilityId'>;
export type Proposal = Pick<ChangeSchema, 'connectionId' | 'operation' | 'parameters'>;

/** Makes changes at the services of some connectors. */
export interface ChangeAdapter {
  /** Refuses what the connector has not declared as a write with these parameters. */
  inspect(proposal: Proposal): ChangeDeclaration;
  /** Proves that the user who is signed in is still the same. */
  verifyIdentity(change: ChangeSchema, signal?: AbortSignal): Promise<void>;
  /** Makes the change, and reads back what it has done. `authorize` throws when the user has taken something back. */
  execute(change: ChangeSchema, authorize: () => void, signal?: AbortSignal): Promise<Receipt>;
}

export interface ChangingServices {
  readonly connectionStore: ConnectionStore;
  readonly connections: Accounts;
  readonly transports: OwnTransports;
  readonly connectionResults: Pick<ConnectionResults, 'outdate'>;
}

/**
 * Writes at outside services. Each is written down before it is sent, and none is ever sent twice: whatever goes wrong
 * behind that point, the outcome is unknown, and the user looks at the service.
 */
export class ConnectionChanges {
  constructor(private readonly services: ChangingServices) {}

  changes(connectionId?: string): ChangeSchema[] {
    const { changes } = this.services.connectionStore.state;
    return changes.filter((change) => connectionId === undefined || change.connectionId === connectionId);
  }

  change(id: string): ChangeSchema {
    const change = this.changes().find((candidate) => candidate.id === id);
    if (!change) throw new ConnectionError('not-found');
    return change;
  }

  /** The same request again gives the change that is there, whatever has become of it. */
  async prepare(request: ChangePrepareSchema): Promise<ChangeSchema> {
    const { connectionStore: store, connections } = this.services;
    const known = this.changes().find(({ id }) => id === request.id);
    if (known) {
      if (proposed(known) !== proposed(request)) throw new ConnectionError('conflict');
      return known;
    }
    const { revision: connectionRevision } = connections.get(request.connectionId);
    const declaration = this.#adapterOf(request.connectionId).inspect(request);
    const createdAt = store.timestamp();
    const change = ChangeSchema.parse({
      ...request,
      ...declaration,
      connectionRevision,
      state: 'prepared',
      revision: 1,
      createdAt,
      updatedAt: createdAt,
      receipt: null,
    } satisfies ChangeSchema);
    this.authorized(change);
    return this.#add(change);
  }

  async execute({ id, expectedRevision }: ChangeExecuteSchema, signal?: AbortSignal): Promise<ChangeSchema> {
    const change = this.change(id);
    if (change.state !== 'prepared') return change;
    if (change.revision !== expectedRevision) throw new ConnectionError('conflict');
    this.authorized(change);
    await this.#adapterOf(change.connectionId).verifyIdentity(change, signal);
    this.authorized(change);
    if (signal?.aborted) throw new ConnectionReadError('cancelled');

    const running = await this.#advance(change, { state: 'running' });
    try {
      const receipt = await this.#carryOut(running, signal);
      return await this.#advance(running, { state: 'succeeded', receipt });
    } catch (error) {
      console.error(`Nobody can say what became of change ${id}:`, error instanceof Refusal ? error.message : error);
      return this.#advance(running, { state: 'unknown' });
    } finally {
      this.services.connectionResults.outdate(change.connectionId);
    }
  }

  async #carryOut(change: ChangeSchema, signal: AbortSignal | undefined): Promise<Receipt> {
    const { connectionStore: store, connections } = this.services;
    const { connectionId, connectionRevision, capabilityId } = change;
    const authorize = () => this.authorized(change);
    authorize();
    const receipt = await this.#adapterOf(connectionId).execute(change, authorize, signal);
    authorize();
    const proof = found(store.now(), { capabilityId, status: 'available', code: 'verified' });
    await connections.checked(connectionId, connectionRevision, [proof]);
    return receipt;
  }

  /** Throws unless connector, sign-in and approval are what they were when the user read the change. */
  authorized(change: ChangeSchema): void {
    const { connections } = this.services;
    const { connectionId, connectionRevision: revision, capabilityId: capability, definitionHash } = change;
    if (connections.get(connectionId).revision !== revision) throw new ConnectionError('conflict');
    const declared = this.#adapterOf(connectionId).inspect(change);
    const isSame = declared.definitionHash === definitionHash && declared.capabilityId === capability;
    if (!isSame || connections.hindrance(connectionId, { revision, capability })) throw new ConnectionError('conflict');
  }

  #adapterOf(connectionId: string): ChangeAdapter {
    const { connections, transports } = this.services;
    return ownTransport(transports, connections.get(connectionId)).changes;
  }

  async #add(change: ChangeSchema): Promise<ChangeSchema> {
    await this.services.connectionStore.change((state) => {
      const { changes, removedConnectionIds } = withRoomForChange(state);
      const isTaken =
        state.changes.some(({ id }) => id === change.id) || state.removedConnectionIds.includes(change.id);
      if (isTaken) throw new ConnectionError('conflict');
      return { changes: [...changes, change], removedConnectionIds };
    });
    return change;
  }

  /** Only one of two that come from the same state gets through. */
  async #advance(from: ChangeSchema, step: Pick<ChangeSchema, 'state'> & Partial<ChangeSchema>): Promise<ChangeSchema> {
    const { connectionStore: store } = this.services;
    const next = { ...from, ...step, revision: from.revision + 1, updatedAt: store.timestamp() };
    await store.change(({ changes }) => {
      const stored = changes.find(({ id }) => id === from.id);
      if (stored?.revision !== from.revision) throw new ConnectionError('conflict');
      return { changes: changes.map((change) => (change === stored ? next : change)) };
    });
    return next;
  }
}

/** Compared as a text: parameters in another order are another change. */
const proposed = ({ id, connectionId, operation, purpose, parameters }: ChangePrepareSchema): string =>
  JSON.stringify([id, connectionId, operation, purpose, parameters]);
