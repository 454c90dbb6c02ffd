import type { AgentStore } from '../../agents/agent-store.js';
import type { Connections } from '../../agents/connections.js';
import type { ConnectedAccounts, OutputProvenance } from '../../connections/connected-accounts.js';
import type { VopraAdapter } from '../../connections/vopra-adapter.js';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { isOperationId } from '../../contracts/catalogue.js';
import type { ErrorCode } from '../../contracts/failure.js';
import { Refusal } from '../../contracts/operation.js';
import type { Registry } from '../../contracts/registry.js';
import { fitsBorder } from '../../contracts/request.js';
import type { AgentRuntime } from '../../executions/agent-runtime.js';
import type { Execution } from '../../executions/execution.js';
import type { ExecutionRecords } from '../../executions/execution-records.js';
import type { OperationRequest } from '../../executions/operation-calls.js';
import type { WorkspaceOntology } from '../../ontology/workspace-ontology.js';
import type { Invoke } from '../invoke.js';

export interface AgentInvokerServices {
  readonly invoke: Invoke;
  readonly registry: Registry;
  readonly agents: Pick<AgentStore, 'get' | 'list' | 'recordResourceSources'>;
  readonly connections: Pick<Connections, 'list'>;
  readonly runtime: Pick<AgentRuntime, 'status'>;
  readonly records: Pick<ExecutionRecords, 'find'>;
  readonly vopra?: VopraAdapter;
  readonly outputs?: OutputProvenance;
  readonly ontology?: WorkspaceOntology;
  readonly accounts?: ConnectedAccounts;
  /** Whether the schedule has a run that is this execution. */
  readonly isRunOfSchedule?: (scheduleId: string, executionId: string) => Promise<boolean>;
  /** Throws for what an isolated run must not do. */
  readonly policy?: (request: OperationRequest) => void;
}

/** The execution for which an agent asks. */
export type AskingRun = Pick<
  Execution,
  'id' | 'target' | 'prompt' | 'agentContext' | 'workspaceDirectory' | 'outputDirectory' | 'handoff'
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

  get isMutation(): boolean {
    const { operation } = this;
    return isOperationId(operation) && (this.services.registry.operations.get(operation)?.mutation ?? false);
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

  async namesSystemAgent(): Promise<boolean> {
    const agents = await this.services.agents.list();
    return agents.some(({ id, ownership }) => id === this.input.agentId && ownership === 'system');
  }

  /** The input as its contract gives it. */
  checkedInput(otherwise: ErrorCode = 'INVALID_REQUEST'): Fields {
    const { operation, services } = this;
    const contract = isOperationId(operation) ? services.registry.operations.get(operation) : undefined;
    const checked = contract?.input.safeParse(this.input);
    if (!checked?.success) throw new Refusal(otherwise);
    return checked.data as Fields;
  }

  refuseLarge(): void {
    if (!fitsBorder(this.request)) throw new Refusal('INVALID_REQUEST');
  }

  consultPolicy(): void {
    this.services.policy?.(this.request);
  }

  /** Whether this is a run of that system agent, and the agent is still what it says. */
  async isRunOf(agentId: string): Promise<boolean> {
    const { id, ownership } = this.context;
    if (this.run.target.id !== agentId || id !== agentId || ownership !== 'system') return false;
    return (await this.services.agents.get(agentId)).ownership === 'system';
  }
}
