import type { AgentStore } from '../../agents/service.js';
import type { ConnectedAccounts, Connections, VopraAdapter } from '../../connections/service.js';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { isOperationId } from '../../contracts/catalogue.js';
import { filterConnectorBindings } from '../../contracts/connections/account-selection.js';
import type { ErrorCode } from '../../contracts/failure.js';
import { type Barred, type Operation, Refusal } from '../../contracts/operation.js';
import type { Registry } from '../../contracts/registry.js';
import { fitsBorder } from '../../contracts/request.js';
import type {
  AgentRuntime,
  EarlierWork,
  Execution,
  ExecutionRecords,
  OperationRequest,
} from '../../executions/service.js';
import type { WorkspaceOntology } from '../../ontology/service.js';
import type { OutputStore } from '../../outputs/service.js';
import type { Schedules } from '../../schedules/service.js';
import type { Invoke } from '../invoke.js';
import { notOffered } from './not-offered.js';

/** A permission hangs on each of them, so none can be left out. */
export interface AgentInvokerServices {
  readonly invoke: Invoke;
  readonly registry: Registry;
  readonly agents: Pick<AgentStore, 'get' | 'list' | 'recordResourceSources'>;
  readonly connections: Pick<Connections, 'list' | 'applicationBindings'>;
  readonly runtime: Pick<AgentRuntime, 'status' | 'connectionContext'>;
  readonly records: Pick<ExecutionRecords, 'find'>;
  readonly vopra: Pick<VopraAdapter, 'available'>;
  readonly outputs: Pick<OutputStore, 'connectionSources' | 'published'>;
  readonly ontology: WorkspaceOntology;
  readonly accounts: ConnectedAccounts;
  readonly earlierWork: EarlierWork;
  readonly schedules: Pick<Schedules, 'hasRun' | 'inspect'>;
  /** Throws for what an isolated run must not do. */
  readonly policy: (request: OperationRequest) => void;
}

/** The execution for which an agent asks. */
export type AskingRun = Pick<
  Execution,
  'id' | 'target' | 'prompt' | 'profile' | 'agentContext' | 'workspaceDirectory' | 'outputDirectory' | 'handoff'
>;

type Fields = Readonly<Record<string, unknown>>;

/** A request of a running agent, with what its permissions depend on. Nothing in the input has been checked yet. */
export class Asking {
  readonly operation: string;
  readonly input: Fields;

  constructor(
    readonly services: AgentInvokerServices,
    readonly request: OperationRequest,
    readonly run: AskingRun,
    readonly signal: AbortSignal,
  ) {
    this.operation = request.operation;
    this.input = request.input;
  }

  get context(): Partial<AgentContext> {
    return this.run.agentContext ?? {};
  }

  /** What a request would set of an agent: fields of the agent itself, or of a patch for it. */
  get settings(): Fields {
    const { patch } = this.input;
    if (this.operation !== 'agents.update') return this.input;
    return typeof patch === 'object' && patch !== null ? (patch as Fields) : {};
  }

  sets(...fields: readonly string[]): boolean {
    return fields.some((field) => Object.hasOwn(this.settings, field));
  }

  get contract(): Operation | undefined {
    const { operation } = this;
    return isOperationId(operation) ? this.services.registry.operations.get(operation) : undefined;
  }

  /** Why no agent may ask for this, whatever its run. */
  get barred(): Barred | undefined {
    const { contract, operation } = this;
    if (!contract) return isOperationId(operation) ? notOffered[operation] : undefined;
    return contract.agents === 'allowed' ? undefined : contract.agents;
  }

  get isMutation(): boolean {
    return this.contract?.mutation ?? false;
  }

  get writesOntology(): boolean {
    const { operation, input } = this;
    return (
      operation === 'ontology.upsert' ||
      operation === 'ontology.observe' ||
      (operation === 'ontology.schema' && input.action === 'register')
    );
  }

  /** The connector of the account that the input names. */
  get connector(): string | undefined {
    const { id } = this.input;
    return this.services.connections.list().find((account) => account.id === id)?.connectorId;
  }

  /** Without a list, the agent is from before connectors could be switched off. */
  lacksConnector(connector: string): boolean {
    return this.context.enabledConnectors?.includes(connector) === false;
  }

  isSelected(connectionId: unknown): boolean {
    return this.context.selectedConnectionIds?.some((id) => id === connectionId) ?? true;
  }

  /** The input as its contract gives it. */
  checkedInput(otherwise: ErrorCode = 'INVALID_REQUEST'): Fields {
    const checked = this.contract?.input.safeParse(this.input);
    if (!checked?.success) throw new Refusal(otherwise);
    return checked.data as Fields;
  }

  refuseLarge(): void {
    if (!fitsBorder(this.request)) throw new Refusal('INVALID_REQUEST');
  }

  consultPolicy(): void {
    this.services.policy(this.request);
  }

  /** Whether the schedule is that of another agent, which works with accounts. */
  async schedulesAccounts(): Promise<boolean> {
    const { input, run, services } = this;
    const stored = async () => (await services.schedules.inspect(String(input.scheduleId), false)).schedule.agentId;
    const agentId = typeof input.agentId === 'string' ? input.agentId : await stored().catch(() => run.target.id);
    if (agentId === run.target.id) return false;
    const { coding, connections = [], enabledConnectors, resourceSelection } = await services.agents.get(agentId);
    const approved = services.connections.applicationBindings();
    const accounts = services.connections.list();
    const usable = filterConnectorBindings(approved, accounts, enabledConnectors, resourceSelection);
    return !coding && connections.length + usable.length > 0;
  }

  /** Whether this is a run of that system agent, and the agent is still what it says. */
  async isRunOf(agentId: string): Promise<boolean> {
    const { id, ownership } = this.context;
    if (this.run.target.id !== agentId || id !== agentId || ownership !== 'system') return false;
    return (await this.services.agents.get(agentId)).ownership === 'system';
  }
}
