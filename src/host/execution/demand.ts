import type { AgentResources } from '../../agents/agent-resources.js';
import type { AgentStore } from '../../agents/agent-store.js';
import type { Connections } from '../../agents/connections.js';
import type { PiPlugins, SkillLibrary } from '../../agents/global-resources.js';
import type { AgentMemory } from '../../agents/memory/agent-memory.js';
import type { AgentSessions } from '../../agents/sessions/agent-sessions.js';
import type { AgentRecordSchema } from '../../contracts/agent.js';
import type { AgentContext } from '../../contracts/agent-context.js';
import type { ExecutionStartSchema } from '../../contracts/execution.js';
import type { ResourceSelectionSchema } from '../../contracts/resource-selection.js';
import type { AgentRuntime } from '../../runtime/agent-runtime.js';
import type { Call } from '../call.js';
import type { ConnectedAccounts } from '../connected-accounts.js';
import type { Marks } from '../marks.js';
import type { Providers } from '../providers.js';
import type { AgentCapabilities } from '../routing/candidates.js';
import type { SettingsStore } from '../settings-store.js';
import type { WorkspaceOntology } from '../workspace-ontology.js';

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
