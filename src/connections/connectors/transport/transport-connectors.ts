import type { ConnectionToolsSchema } from '../../../contracts/connections/connections.js';
import type { ConnectionReadSchema } from '../../../contracts/connections/reads.js';
import { sha256 } from '../../../kernel/json.js';
import { ConnectionReadError, ConnectorContractError, type ReadObstacle } from '../../errors.js';
import { found } from '../../evidence.js';
import type { ReadValue } from '../../outside-adapters.js';
import { replaceSecret } from '../../replace-secret.js';
import type { Transport, TransportGround } from '../../transport.js';
import { writeExactly } from '../data-contract/exact-json.js';
import { lookup } from '../data-contract/templates.js';
import { hasType } from '../data-contract/types.js';
import { findDraft, isTransportDraft, type TransportDraft } from '../drafts.js';
import type { AccountReader } from '../readers.js';
import { ConnectorSessions } from '../sessions.js';
import { type ConnectorAnswer, type ConnectorCall, ConnectorCalls, hasSecret, operationOf } from './connector-calls.js';
import { sealedFor } from './connector-secret.js';
import { TransportChanges } from './transport-changes.js';

/** Obstacles that the user can remove, and is about to. */
const waitingForUser: ReadonlySet<ReadObstacle> = new Set(['needs-login', 'unreachable', 'client-not-configured']);

/** Serves the accounts of programs and web services that the user has described. */
export class TransportConnectors implements Transport, AccountReader {
  readonly changes = new TransportChanges(this);
  readonly #calls: ConnectorCalls;
  readonly #sessions: ConnectorSessions;

  constructor(private readonly ground: Pick<TransportGround, 'accounts' | 'store' | 'secrets'>) {
    this.#calls = new ConnectorCalls(ground.secrets);
    this.#sessions = new ConnectorSessions(ground.accounts, {
      scope: 'connector.session',
      identify: (id, signal) => this.#identity(id, signal),
    });
  }

  serves(connectorId: string): boolean {
    const draft = findDraft(this.ground.store.state.drafts, connectorId);
    return draft !== undefined && isTransportDraft(draft);
  }

  /** The connector of an account that can be used. */
  draft(id: string): TransportDraft {
    this.#sessions.requireEnabled(id);
    return this.#draftOf(id);
  }

  call(call: ConnectorCall): Promise<ConnectorAnswer> {
    return this.#calls.call(call);
  }

  assert(id: string, _action: string, revision: number): void {
    this.#sessions.assert(id, revision);
  }

  verify(id: string, revision: number, signal?: AbortSignal): Promise<void> {
    return this.#sessions.verify(id, revision, signal);
  }

  /** Proves who is signed in, and nothing more: only a read shows that the data is as declared. */
  check(id: string, signal?: AbortSignal): Promise<void> {
    return this.verify(id, this.ground.accounts.get(id).revision, this.#sessions.untilClosed(signal));
  }

  signIn(id: string, signal?: AbortSignal): Promise<void> {
    return this.#sessions.signIn(id, signal);
  }

  async connect(id: string, signal?: AbortSignal): Promise<void> {
    try {
      await this.signIn(id, signal);
    } catch (error) {
      const isSignedOut = this.ground.accounts.get(id).auth !== 'authorized';
      if (!isSignedOut || !(error instanceof ConnectionReadError && waitingForUser.has(error.reason))) throw error;
    }
  }

  async saveSecret(id: string, expectedRevision: number, secret: string): Promise<void> {
    const { definition } = this.draft(id);
    if (!hasSecret(definition.auth)) throw new ConnectionReadError('client-not-configured');
    await replaceSecret(this.ground, id, expectedRevision, sealedFor(definition, secret));
  }

  async disconnect(id: string, expectedRevision: number): Promise<void> {
    await this.ground.accounts.authorization(id, expectedRevision, null);
    await this.ground.secrets.remove(id);
  }

  tools(id: string): ConnectionToolsSchema {
    const { operations, auth, transport } = this.#draftOf(id).definition;
    return { operations, auth, transport };
  }

  async read(request: ConnectionReadSchema, signal?: AbortSignal): Promise<ReadValue> {
    const { id, action } = request;
    if (action !== 'connector.read') throw new ConnectionReadError('unsupported-format');
    const { revision } = this.#sessions.assert(id);
    const { definition } = this.draft(id);
    const { parameters = {}, repository, number, pageToken } = request;
    if (repository !== undefined || number !== undefined || pageToken !== undefined) {
      throw new ConnectorContractError(['Use parameters for this connector']);
    }
    const operation = operationOf(definition, request.operation, parameters);
    if (operation.access !== 'read') throw new ConnectionReadError('forbidden');

    const call = { connectionId: id, definition, operation, parameters };
    const { content, source } = await this.#sessions.guard({ id, revision, signal }, (signal) =>
      this.call({ ...call, signal }),
    );
    const { accounts, store } = this.ground;
    await accounts.checked(id, revision, [
      found(store.now(), { capabilityId: 'connector.read', status: 'available', code: 'verified' }),
    ]);
    return {
      content,
      source,
      format: operation.response.format === 'text' ? 'text' : 'json',
      action,
      fetchedAt: store.timestamp(),
      revision,
      partial: false,
      nextPageToken: null,
    };
  }

  close(): Promise<void> {
    return this.#sessions.close();
  }

  #draftOf(id: string): TransportDraft {
    const { accounts, store } = this.ground;
    const draft = findDraft(store.state.drafts, accounts.get(id).connectorId);
    if (!draft || !isTransportDraft(draft)) throw new ConnectionReadError('unsupported-format');
    return draft;
  }

  async #identity(id: string, signal?: AbortSignal): Promise<string> {
    const { definition } = this.draft(id);
    const { auth, transport, baseUrl = null, executable = null } = definition;
    if (auth.kind === 'none') return digestOf([transport, baseUrl, executable]);
    const operation = operationOf(definition, auth.probe ?? '', {});
    const { value } = await this.call({ connectionId: id, definition, operation, parameters: {}, signal });
    const user = lookup(value, auth.identityPath ?? '$');
    const isUser = hasType(user, 'number') || (typeof user === 'string' && user !== '');
    if (!isUser) throw new ConnectorContractError(['authentication.identity']);
    return digestOf([definition.id, user]);
  }
}

const digestOf = (parts: readonly unknown[]): string => sha256(writeExactly(parts));
