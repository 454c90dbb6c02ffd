import type { AgentStore, Staff } from '../../agents/service.js';
import type { ConnectedAccounts, Connections, VopraAdapter } from '../../connections/service.js';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { ASSISTANT_ID } from '../../contracts/agents/assistant.js';
import { isAmong, type OperationId } from '../../contracts/catalogue.js';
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
import type { Improving } from '../../improvement/service.js';
import { remembered } from '../../kernel/remembered.js';
import type { WorkspaceOntology } from '../../ontology/service.js';
import type { OutputStore } from '../../outputs/service.js';
import type { Schedules } from '../../schedules/service.js';
import type { Equipment } from '../../skills/service.js';
import type { AccountTraces } from '../../traces/service.js';
import { failingFields } from '../requests/failing-fields.js';
import type { Invoke } from '../requests/invoke.js';
import type { Consent } from './consent.js';

/** The services that permissions depend on. None can be left out. */
export interface AgentInvokerServices {
  readonly invoke: Invoke;
  readonly registry: Registry;
  readonly agents: Pick<AgentStore, 'get' | 'list' | 'recordResourceSources'>;
  readonly guidance: Pick<Staff['guidance'], 'read'>;
  readonly improvements: Pick<Improving['improvements'], 'read' | 'settingsAfter'>;
  readonly library: Pick<Equipment['library'], 'inspect'>;
  readonly plugins: Pick<Equipment['plugins'], 'inventory'>;
  readonly connections: Pick<Connections, 'list' | 'connectors' | 'applicationBindings'>;
  readonly runtime: Pick<AgentRuntime, 'status' | 'connectionContext'>;
  readonly records: Pick<ExecutionRecords, 'find' | 'list' | 'readSnapshot'>;
  readonly vopra: Pick<VopraAdapter, 'available'>;
  readonly outputs: Pick<OutputStore, 'connectionSources' | 'pathsOfAccounts' | 'published'>;
  readonly ontology: Pick<WorkspaceOntology, 'exists' | 'connectionSources'>;
  readonly accounts: ConnectedAccounts;
  readonly earlierWork: EarlierWork;
  readonly traces: Pick<AccountTraces, 'add' | 'among' | 'during'>;
  readonly consent: Pick<Consent, 'refusalOf'>;
  readonly schedules: Pick<Schedules, 'hasRun' | 'ownersOf' | 'plannedFor' | 'connectionSources'>;
  /** Throws for what an isolated run must not do. */
  readonly policy: (request: OperationRequest) => void;
}

/** The execution for which an agent asks. */
export type AskingRun = Pick<
  Execution,
  | 'id'
  | 'target'
  | 'intent'
  | 'prompt'
  | 'addedWords'
  | 'tools'
  | 'profile'
  | 'agentContext'
  | 'workspaceDirectory'
  | 'outputDirectory'
  | 'handoff'
  | 'done'
>;

type Fields = Readonly<Record<string, unknown>>;

/** A request of a running agent, with what its permissions depend on. Nothing in the input has been checked yet. */
export class Asking {
  readonly input: Fields;

  constructor(
    readonly services: AgentInvokerServices,
    readonly operation: OperationId,
    readonly request: OperationRequest,
    readonly run: AskingRun,
    readonly signal: AbortSignal,
  ) {
    this.input = request.input;
  }

  get context(): Partial<AgentContext> {
    return this.run.agentContext ?? {};
  }

  /** What a request would set of an agent: fields of the agent itself, or of a patch for it. */
  get settings(): Fields {
    const { patch, configuration } = this.input;
    if (!isAmong(this.operation, ['agents.update', 'agents.validate'])) return this.input;
    const settings = this.operation === 'agents.update' ? patch : configuration;
    return typeof settings === 'object' && settings !== null ? (settings as Fields) : {};
  }

  sets(...fields: readonly string[]): boolean {
    return fields.some((field) => Object.hasOwn(this.settings, field));
  }

  get contract(): Operation | undefined {
    return this.services.registry.operations.get(this.operation);
  }

  /** Why no agent may ask for this, whatever its run. */
  get barred(): Barred | undefined {
    const { agents = 'allowed' } = this.contract ?? {};
    return agents === 'allowed' ? undefined : agents;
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

  /** Whether the connector that the input describes has accounts. */
  get savesUsedConnector(): boolean {
    const { definition } = this.input;
    const id = typeof definition === 'object' && definition !== null ? Reflect.get(definition, 'id') : undefined;
    return this.services.connections.list().some(({ connectorId }) => connectorId === id);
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
    if (!checked?.success) throw new Refusal(otherwise, undefined, checked && failingFields(checked.error, 'input'));
    return checked.data as Fields;
  }

  refuseLarge(): void {
    if (!fitsBorder(this.request)) throw new Refusal('INVALID_REQUEST');
  }

  consultPolicy(): void {
    this.services.policy(this.request);
  }

  /** The agent that the request would change, or give work to. */
  get changedAgent(): unknown {
    const { agentId, targetId, target } = this.input;
    if (this.operation === 'daily-manager.settings.update') return 'daily-manager';
    const id = typeof target === 'object' && target !== null ? Reflect.get(target, 'id') : undefined;
    return agentId ?? targetId ?? (typeof id === 'string' ? id.trim() : id); // the operation takes it with blanks around it
  }

  setsOnly(...fields: readonly string[]): boolean {
    return Object.keys(this.settings).every((field) => fields.includes(field));
  }

  /** Whether a user has begun this run with an agent that sets things up for them. */
  async speaksForUser(): Promise<boolean> {
    return (await this.isRunOf(ASSISTANT_ID)) || (await this.isRunOf('create-agent'));
  }

  /** Whether the user has begun this run of that system agent, and the agent is still what it says. */
  async isRunOf(agentId: string): Promise<boolean> {
    const { id, ownership, actsForUser } = this.context;
    if (!actsForUser || this.run.target.id !== agentId || id !== agentId || ownership !== 'system') return false;
    return (await this.services.agents.get(agentId)).ownership === 'system';
  }
}

/** Whether the agent that creates agents asks, with the authority of its user. Over their accounts it has none. */
export const isCreator = remembered(
  async (asking: Asking) => asking.contract?.shows !== 'accounts' && (await asking.isRunOf('create-agent')),
);
