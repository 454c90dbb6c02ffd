import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { hasConnectionCapability } from '../../contracts/connections/connection-bindings.js';
import {
  type ConnectionReadResultSchema,
  ConnectionReadSchema,
  ConnectionResultSchema,
  readCapability,
} from '../../contracts/connections/reads.js';
import { sha256 } from '../../kernel/json.js';
import { ConnectionReadError, ConnectorContractError, type ReadObstacle } from '../errors.js';
import type { ConnectionDisclosure } from './disclosure.js';

/** Reads accounts, and keeps what it has read for its owner, page by page. */
export interface ReadResults {
  read(
    request: ConnectionReadSchema,
    signal: AbortSignal | undefined,
    owner: string,
  ): Promise<ConnectionReadResultSchema>;
  result(request: ConnectionResultSchema, owner: string): Promise<ConnectionReadResultSchema>;
  clearOwner(owner: string): void;
}

/** Once one of these stands in the way, nothing that was read before may be shown any more. */
const revoking: ReadonlySet<ReadObstacle> = new Set<ReadObstacle>([
  'forbidden',
  'disabled',
  'needs-login',
  'missing-scope',
  'connection-changed',
  'cancelled',
]);

/** Reads accounts for running agents. The user's approval is asked before the read, after it, and for every page. */
export class AuthorizedConnectionReads {
  constructor(
    private readonly results: ReadResults,
    private readonly disclosure: Pick<ConnectionDisclosure, 'authorize' | 'retainSources'>,
  ) {}

  async read(
    context: AgentContext,
    executionId: string,
    input: unknown,
    signal?: AbortSignal,
  ): Promise<ConnectionReadResultSchema> {
    const request = ConnectionReadSchema.parse(input);
    const { id, action } = request;
    const capability = readCapability(action);
    const owner = ownerOf(context, executionId);
    const assert = () => this.#assertAccess(context, { id, capability }, signal);
    await assert();
    return this.#orForget(owner, signal, async () => {
      const page = await this.results.read(request, signal, owner);
      await assert();
      await this.disclosure.retainSources(context, [{ connectionId: id, capabilities: [capability] }]);
      await assert();
      return page;
    });
  }

  async result(
    context: AgentContext,
    executionId: string,
    input: unknown,
    signal?: AbortSignal,
  ): Promise<ConnectionReadResultSchema> {
    const request = ConnectionResultSchema.parse(input);
    const owner = ownerOf(context, executionId);
    return this.#orForget(owner, signal, async () => {
      const page = await this.results.result(request, owner);
      await this.#assertAccess(context, { id: request.id, capability: readCapability(page.action) }, signal);
      return page;
    });
  }

  /** The run asks for no further page. */
  forget(context: AgentContext, executionId: string): void {
    this.results.clearOwner(ownerOf(context, executionId));
  }

  async #assertAccess(
    context: AgentContext,
    { id, capability }: { id: string; capability: string },
    signal: AbortSignal | undefined,
  ): Promise<void> {
    const requireTime = () => {
      if (signal?.aborted) throw new ConnectionReadError('cancelled');
    };
    requireTime();
    const { connectionConsent: consent, connections, selectedConnectionIds: selected } = context;
    const isOpen =
      (selected?.includes(id) ?? true) &&
      consent &&
      hasConnectionCapability(connections, id, capability) &&
      (await this.disclosure.authorize(context, consent.destination));
    if (!isOpen) throw new ConnectionReadError('forbidden');
    requireTime();
  }

  async #orForget<Page>(owner: string, signal: AbortSignal | undefined, read: () => Promise<Page>): Promise<Page> {
    try {
      return await read();
    } catch (error) {
      const isOver = error instanceof ConnectionReadError && revoking.has(error.reason);
      if (signal?.aborted || isOver) this.results.clearOwner(owner);
      throw error instanceof ConnectorContractError
        ? new ConnectionReadError(error.reason, REFINE, error.fields)
        : error;
    }
  }
}

const REFINE =
  'Input or response does not match the reviewed data contract. Refine the contract with the user; do not guess values.';

/** Another conversation, approval or run never sees what this one has read. */
const ownerOf = ({ cwd, id, sessionId, connectionConsent }: AgentContext, executionId: string): string =>
  sha256(JSON.stringify([cwd, id, sessionId ?? null, executionId, connectionConsent?.id ?? null]));
