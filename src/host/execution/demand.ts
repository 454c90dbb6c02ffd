import type { AgentResources } from '../../agents/agent-resources.js';
import type { AgentStore } from '../../agents/agent-store.js';
import type { Connections } from '../../agents/connections.js';
import type { PiPlugins, SkillLibrary } from '../../agents/global-resources.js';
import type { AgentRecordSchema } from '../../contracts/agent.js';
import type { AgentContext, MemorySnapshot } from '../../contracts/agent-context.js';
import type { ConnectionConsentSchema, ModelDestinationSchema } from '../../contracts/consent.js';
import type { ExecutionStartSchema } from '../../contracts/execution.js';
import type { ResourceSelectionSchema } from '../../contracts/resource-selection.js';
import type { AgentRuntime } from '../../runtime/agent-runtime.js';
import type { Call } from '../call.js';
import type { Marks } from '../marks.js';
import type { Providers } from '../providers.js';
import type { SettingsStore } from '../settings-store.js';
import type { WorkspaceOntology } from '../workspace-ontology.js';

/** Which conversation a run goes on with. */
export interface ConversationChoice {
  readonly sessionId: string;
  /** Absent when it begins with this run. */
  readonly sessionFile?: string;
  readonly compatibilityKey?: string;
}

export interface ConversationSessions {
  current(agentId: string): Promise<string | null>;
  begin(
    agentId: string,
    scope: string,
    expectations: {
      readonly fresh: boolean;
      readonly expected?: string | null;
      readonly expectedRevision?: string;
      readonly compatibilityKey: string;
    },
  ): Promise<ConversationChoice>;
}

/** The credentials that the user has bound to skills of the library. */
export interface SkillCredentials {
  contextOf(
    selection: ResourceSelectionSchema,
  ): Promise<Pick<AgentContext, 'skillEnv' | 'skillCredentialFiles' | 'skillCredentialSummary'>>;
}

/** What the user allows the whole application to send to one model; null when that is nothing. */
export interface ApplicationConsents {
  captureApplication(destination: ModelDestinationSchema): Promise<ConnectionConsentSchema | null>;
}

export interface StartServices extends Pick<Providers, 'credential' | 'catalog'> {
  readonly store: Pick<SettingsStore, 'get'>;
  readonly marks: Marks;
  readonly agents: Pick<AgentStore, 'get' | 'access'>;
  readonly resources: Pick<AgentResources, 'snapshot' | 'materializeVersion'>;
  readonly sessions: ConversationSessions;
  readonly memory: { snapshot(agentId: string): Promise<MemorySnapshot> };
  readonly runtime: Pick<AgentRuntime, 'start'>;
  readonly connections: Connections;
  readonly library: SkillLibrary;
  readonly plugins: PiPlugins;
  /** Whether agents keep a record of what they have proved able to do. */
  readonly capabilityHarness: boolean;
  readonly skillCredentials?: SkillCredentials;
  readonly consents?: ApplicationConsents;
  readonly ontology?: WorkspaceOntology;
}

/** What a run is asked for with. */
export interface Demand {
  readonly services: StartServices;
  readonly request: ExecutionStartSchema;
  readonly call: Call;
}

export type AgentDemand = Demand & { readonly agent: AgentRecordSchema };
