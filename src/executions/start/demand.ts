import type {
  AgentMemory,
  AgentResources,
  AgentSessions,
  AgentStore,
  Marks,
  PiPlugins,
  SkillLibrary,
  Staff,
} from '../../agents/service.js';
import type { ConnectedAccounts, Connections } from '../../connections/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import type { ResourceSelectionSchema } from '../../contracts/agents/resource-selection.js';
import type { Call } from '../../contracts/call.js';
import type { ExecutionStartSchema } from '../../contracts/executions/execution.js';
import type { Providers } from '../../models/service.js';
import type { WorkspaceOntology } from '../../ontology/service.js';
import type { SettingsStore } from '../../settings/service.js';
import type { AccountTraces } from '../../traces/service.js';
import type { AgentRuntime } from '../agent-runtime.js';

/** The credentials that the user has bound to skills of the library. */
export interface SkillCredentials {
  contextOf(
    selection: ResourceSelectionSchema,
  ): Promise<Pick<AgentContext, 'skillEnv' | 'skillCredentialFiles' | 'skillCredentialSummary'>>;
}

export interface StartServices extends Pick<Providers, 'credential' | 'catalog'> {
  readonly store: Pick<SettingsStore, 'get'>;
  readonly marks: Marks;
  readonly agents: Pick<AgentStore, 'get'>;
  readonly resources: Pick<AgentResources, 'snapshot' | 'materializeVersion'>;
  readonly sessions: Pick<AgentSessions, 'begin' | 'current'>;
  readonly memory: Pick<AgentMemory, 'snapshot'>;
  readonly guidance: Pick<Staff['guidance'], 'read'>;
  readonly runtime: Pick<AgentRuntime, 'expect' | 'start' | 'kept'>;
  readonly connections: Connections;
  readonly library: SkillLibrary;
  readonly plugins: PiPlugins;
  readonly skillCredentials: SkillCredentials;
  readonly accounts: Pick<ConnectedAccounts, 'disclosure'>;
  readonly ontology: WorkspaceOntology;
  readonly traces: Pick<AccountTraces, 'among'>;
}

/** What a run is asked for with. */
export interface Demand {
  readonly services: StartServices;
  readonly request: ExecutionStartSchema;
  readonly call: Call;
}

export type AgentDemand = Demand & { readonly agent: AgentRecordSchema };
