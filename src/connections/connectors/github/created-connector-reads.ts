import type { ConnectionToolsSchema } from '../../../contracts/connections/connections.js';
import type { CapabilityEvidenceSchema } from '../../../contracts/connections/connector.js';
import { GhChangeParametersSchema, ghAccess } from '../../../contracts/connections/github.js';
import type { ConnectionReadSchema } from '../../../contracts/connections/reads.js';
import { jsonSchema } from '../../../contracts/discovery.js';
import { sha256 } from '../../../kernel/json.js';
import { ConnectionError, ConnectionReadError } from '../../errors.js';
import { found } from '../../evidence.js';
import type { ReadValue } from '../../outside-adapters.js';
import type { Transport, TransportGround } from '../../transport.js';
import { findDraft, type GitHubDraft, isGitHubDraft } from '../drafts.js';
import type { AccountReader } from '../readers.js';
import { ConnectorSessions } from '../sessions.js';
import { fetchResource, isSameRepository } from './fetch-resource.js';
import { GhConnectorChanges } from './gh-connector-changes.js';
import { GITHUB, ghApi, type RunGh, runGh, SIGN_IN } from './run-gh.js';

/** Serves accounts at GitHub through its own command, with the sign-in that the user has there. */
export class CreatedConnectorReads implements Transport, AccountReader {
  readonly changes = new GhConnectorChanges(this);
  readonly #sessions: ConnectorSessions;

  constructor(
    private readonly ground: Pick<TransportGround, 'accounts' | 'store'>,
    readonly run: RunGh = runGh,
  ) {
    this.#sessions = new ConnectorSessions(ground.accounts, {
      scope: 'gh.session',
      identify: (_id, signal) => this.#identity(signal),
      advice: SIGN_IN,
    });
  }

  serves(connectorId: string): boolean {
    const draft = findDraft(this.ground.store.state.drafts, connectorId);
    return draft !== undefined && isGitHubDraft(draft);
  }

  /** The connector of an account, whether or not it can be used. */
  described(id: string): GitHubDraft {
    const { accounts, store } = this.ground;
    const draft = findDraft(store.state.drafts, accounts.get(id).connectorId);
    if (!draft || !isGitHubDraft(draft)) throw new ConnectionError('connector-unavailable');
    return draft;
  }

  /** Whether the command is there. */
  async validate(): Promise<{ valid: true; transportAvailable: true }> {
    await this.run(['--version']);
    return { valid: true, transportAvailable: true };
  }

  assert(id: string, _action: string, revision: number): void {
    this.#sessions.assert(id, revision);
  }

  verify(id: string, revision: number, signal?: AbortSignal): Promise<void> {
    return this.#sessions.verify(id, revision, signal);
  }

  signIn(id: string, signal?: AbortSignal): Promise<void> {
    return this.#sessions.signIn(id, signal);
  }

  connect(id: string, signal?: AbortSignal): Promise<void> {
    return this.signIn(id, signal);
  }

  /** The command stays signed in. */
  async disconnect(id: string, expectedRevision: number): Promise<void> {
    await this.ground.accounts.reconcileSession(id, expectedRevision, null, []);
  }

  async saveSecret(): Promise<never> {
    throw new ConnectionReadError('unsupported-format'); // the command keeps its own
  }

  tools(id: string): ConnectionToolsSchema {
    const { repository, operations } = this.described(id).definition;
    const writes = operations.some(({ resource }) => ghAccess[resource] === 'write');
    return {
      ...(repository !== undefined && { repository }),
      operations,
      ...(writes && { writeParameters: jsonSchema(GhChangeParametersSchema, 'input') }),
    };
  }

  async read(request: ConnectionReadSchema, signal?: AbortSignal): Promise<ReadValue> {
    const { id, action } = request;
    if (action !== 'connector.read') throw new ConnectionReadError('invalid-response');
    const { definition } = this.described(id);
    const { revision } = this.#sessions.assert(id);
    const operation = definition.operations.find((candidate) => candidate.id === request.operation);
    if (!operation || ghAccess[operation.resource] === 'write') throw new ConnectionReadError('not-found');
    const { resource } = operation;
    const repository = repositoryOf(definition.repository, request.repository);
    const { number, pageToken = '1' } = request;
    const asked = { repository, resource, number, page: Number(pageToken) };
    const fetched = await this.#sessions.guard({ id, revision, signal }, (signal) =>
      fetchResource(this.run, asked, signal),
    );
    const fetchedAt = this.ground.store.timestamp();
    return { ...fetched, action, fetchedAt, format: 'json', revision, partial: false };
  }

  /** Writes are not tried: only the user makes changes, and their results are the proof. */
  async check(id: string, signal?: AbortSignal): Promise<void> {
    const { accounts, store } = this.ground;
    const { revision, evidence } = this.#sessions.assert(id);
    const { repository } = this.described(id).definition;
    const passed = await this.#canRead({ id, revision, repository }, this.#sessions.untilClosed(signal));
    const now = store.now();
    const verified = repository === undefined ? 'session-verified-target-required' : 'verified';
    const findings = accounts.inspect(id).capabilities.map(({ capabilityId }): CapabilityEvidenceSchema => {
      if (capabilityId === 'connector.read') {
        return passed
          ? found(now, { capabilityId, status: 'available', code: verified })
          : found(now, { capabilityId, status: 'error', code: 'check-failed' });
      }
      const known = evidence.find((item) => item.capabilityId === capabilityId);
      const isProven = known?.status === 'available' && Date.parse(known.expiresAt) > now;
      return isProven ? known : found(now, { capabilityId, status: 'error', code: 'requires-target-write-trial' });
    });
    await accounts.checked(id, revision, findings);
  }

  close(): Promise<void> {
    return this.#sessions.close();
  }

  async #canRead(
    { id, revision, repository }: { id: string; revision: number; repository: string | undefined },
    signal: AbortSignal | undefined,
  ): Promise<boolean> {
    try {
      await this.verify(id, revision, signal);
      if (repository !== undefined) await fetchResource(this.run, { repository, resource: 'repository' }, signal);
      await this.verify(id, revision, signal);
      return true;
    } catch (error) {
      if (signal?.aborted || this.ground.accounts.get(id).revision !== revision) throw error;
      return false;
    }
  }

  async #identity(signal?: AbortSignal): Promise<string> {
    const user = (await this.run([...ghApi('GET', 'user'), '--jq', '.id'], signal)).trim();
    if (!/^[1-9]\d{0,19}$/.test(user)) throw new ConnectionReadError('needs-login', SIGN_IN);
    return sha256(`${GITHUB}:${user}`);
  }
}

/** The repository of a task. A connector that was made for one reads no other. */
function repositoryOf(own: string | undefined, asked = own): string {
  const isAllowed = asked !== undefined && (own === undefined || isSameRepository(asked, own));
  if (!isAllowed) throw new ConnectionReadError('forbidden');
  return asked;
}
