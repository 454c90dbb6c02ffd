import type { AgentResources } from '../../agents/agent-resources.js';
import type { AgentStore } from '../../agents/agent-store.js';
import type { Connections } from '../../agents/connections.js';
import type { PiPlugins, SkillLibrary } from '../../agents/global-resources.js';
import type { Marks } from '../../agents/marks.js';
import type { AgentMemory } from '../../agents/memory/agent-memory.js';
import type { AgentSessions } from '../../agents/sessions/agent-sessions.js';
import type { ConnectedAccounts } from '../../connections/connected-accounts.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import type { ResourceSelectionSchema } from '../../contracts/agents/resource-selection.js';
import type { Call } from '../../contracts/call.js';
import type { ExecutionStartSchema } from '../../contracts/executions/execution.js';
import type { Providers } from '../../models/providers.js';
import type { WorkspaceOntology } from '../../ontology/workspace-ontology.js';
import type { SettingsStore } from '../../settings/settings-store.js';
import type { AgentRuntime } from '../agent-runtime.js';
import type { AgentCapabilities } from '../routing/candidates.js';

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
  readonly runtime: Pick<AgentRuntime, 'start'>;
  readonly connections: Connections;
  readonly library: SkillLibrary;
  readonly plugins: PiPlugins;
  /** Present when agents keep a record of what they have proved able to do. */
  readonly capabilities?: AgentCapabilities;
  readonly skillCredentials?: SkillCredentials;
  readonly accounts?: Pick<ConnectedAccounts, 'disclosure'>;
  readonly ontology?: WorkspaceOntology;
}

/** What a run is asked for with. */
export interface Demand {
  readonly services: StartServices;
  readonly request: ExecutionStartSchema;
  readonly call: Call;
}

export type AgentDemand = Demand & { readonly agent: AgentRecordSchema };
