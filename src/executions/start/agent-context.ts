import type { BegunSession } from '../../agents/sessions/agent-sessions.js';
import type { AgentContext, MemorySnapshot } from '../../contracts/agents/agent-context.js';
import { selectedConnectorIds } from '../../contracts/connections/account-selection.js';
import type { ConnectionBindingsSchema } from '../../contracts/connections/connection-bindings.js';
import type { ConnectionConsentSchema } from '../../contracts/connections/consent.js';
import type { AgentDemand } from './demand.js';

/** All that the steps of a start have gathered for the agent. */
export interface Gathered extends AgentDemand {
  readonly resources: ReadonlyMap<string, string>;
  readonly inputs: string[];
  readonly inputWarnings: string[];
  readonly consent: ConnectionConsentSchema | null;
  readonly bindings: ConnectionBindingsSchema;
  readonly selectedIds: string[];
  readonly resourceWarnings: string[];
  readonly connectionWarnings: string[];
  readonly conversation: BegunSession;
  readonly memory: MemorySnapshot;
  readonly resourceDirectory: string | undefined;
  readonly sharedPiPackages: string[];
  readonly skills: Pick<AgentContext, 'skillEnv' | 'skillCredentialFiles' | 'skillCredentialSummary'>;
  readonly uploadedFiles: string[];
  readonly sources: ConnectionBindingsSchema;
  readonly ontologyContext: Pick<AgentContext, 'ontologyContextBlock' | 'ontologyCatalogRequest'>;
}

export function agentContextOf({ services, request, call, agent, ...gathered }: Gathered): AgentContext {
  const { conversation, uploadedFiles } = gathered;
  const isUsersMessage = call.userStarted && !call.agent && request.intent === 'conversation';
  return {
    capabilityHarness: services.capabilities !== undefined,
    memory: gathered.memory,
    memoryWritesAllowed: isUsersMessage && (request.prompt ?? '').trim() !== '',
    brandName: services.store.get().brandName,
    id: agent.id,
    ownership: agent.ownership,
    cwd: agent.directory,
    selectedSessionId: conversation.sessionId,
    sessionCompatibilityKey: conversation.compatibilityKey,
    sessionFile: conversation.sessionFile,
    improvementManagement: false,
    resourceDirectory: gathered.resourceDirectory,
    revision: agent.revision,
    new: agent.new,
    bash: agent.bash,
    enabledConnectors: selectedConnectorIds(agent, services.connections.list()),
    connectionWarnings: gathered.connectionWarnings,
    resourceWarnings: gathered.resourceWarnings,
    coding: agent.coding ?? null,
    codemode: agent.codemode,
    ontologyAccess: agent.ontologyAccess,
    ...gathered.ontologyContext,
    sharedPiPackages: gathered.sharedPiPackages,
    resourceSelection: agent.resourceSelection,
    inputs: gathered.inputs,
    inputWarnings: gathered.inputWarnings,
    ...(uploadedFiles.length > 0 && { uploadedFiles }),
    selectedConnectionIds: gathered.selectedIds,
    explicitConnectionIds: request.connectionIds ?? [],
    connections: gathered.bindings,
    connectionConsent: gathered.consent,
    connectionSources: gathered.sources,
    outputRules: agent.outputRules,
    resources: Object.fromEntries(gathered.resources),
    ...gathered.skills,
  };
}
