import type { Connections } from '../../connections/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { AgentStateSchema } from '../../contracts/agents/agent-state.js';
import { selectedConnectorIds } from '../../contracts/connections/account-selection.js';
import { firstRows } from '../../kernel/pages.js';
import { effectiveProfile, type Providers } from '../../models/service.js';
import type { SettingsStore } from '../../settings/service.js';
import type { AgentRuns } from '../agent-work.js';
import type { Marks } from '../marks.js';
import type { AgentResources } from '../resources/agent-resources.js';
import type { PiPlugins, SkillLibrary } from '../resources/global-resources.js';
import { codingBlockers } from './coding-blockers.js';
import { agentConnectionWarnings } from './connection-warnings.js';
import { agentResourceIssues } from './resource-issues.js';
import { inputWarnings } from './selected-inputs.js';
import { resourceSelectionWarnings } from './selection-warnings.js';

export interface ReadinessServices extends Pick<Providers, 'credential' | 'catalog'> {
  readonly store: SettingsStore;
  readonly resources: AgentResources;
  readonly connections: Connections;
  readonly library: SkillLibrary;
  readonly plugins: PiPlugins;
  readonly marks: Marks;
  readonly runtime: Pick<AgentRuns, 'activeExecutionId'>;
  readonly sessions: { current(agentId: string): Promise<string | null> };
}

/** Together, the issues may take no more than a reply can hold. */
const MAX_ISSUE_BYTES = 16_000;
const MAX_WARNING_BYTES = 6_000;

/** Whether an agent can run now. Says nothing of whether its task would succeed. */
export async function agentReadiness(services: ReadinessServices, agentId: string): Promise<AgentStateSchema> {
  const { connections, marks } = services;
  const [{ agent, hasResources, warnings: leftOut }, sessionId] = await Promise.all([
    services.resources.check(agentId),
    services.sessions.current(agentId),
  ]);
  const { tier, provider, model } = effectiveProfile(services.store.get(), agent.tier ?? undefined);
  const modelKnown = await services.catalog.has(provider, model);
  const hasCredential = (await services.credential(provider))?.present ?? false;
  const blockers = [
    ...blockersOf(agent, { hasCredential, modelKnown, hasResources }),
    ...(await codingBlockers(agent)),
  ];

  const warnings = await inputWarnings(agent);
  const selectionWarnings = await resourceSelectionWarnings(agent, services.library, services.plugins);
  const issues = [
    ...agentResourceIssues(agent, connections, warnings, !hasResources),
    ...leftOut.map((message, index) => ({
      id: `file:${index}`,
      kind: 'resources' as const,
      resource: 'Agent files',
      message,
    })),
    ...selectionWarnings.map((message, index) => ({
      id: `selection:${index}`,
      kind: 'resources' as const,
      resource: 'Selected resources',
      message,
    })),
  ];

  const activeExecutionId = services.runtime.activeExecutionId(agentId);
  const preparing = marks.has('starting', agentId);
  const deleting = marks.has('deleting', agentId);
  const ready = blockers.length === 0;
  return {
    agentId,
    revision: agent.revision,
    sessionId,
    activeExecutionId,
    preparing,
    deleting,
    tier,
    modelKnown,
    ready,
    canActivate: ready && agent.defaultTask.trim() !== '' && activeExecutionId === null && !preparing && !deleting,
    blockers,
    resourceIssues: firstRows(issues, MAX_ISSUE_BYTES),
    inputWarnings: firstRows(warnings, MAX_WARNING_BYTES),
    allowedConnectionIds: (agent.resourceSelection?.connections ?? agent.connections ?? []).map(
      ({ connectionId }) => connectionId,
    ),
    enabledConnectors: selectedConnectorIds(agent, connections.list()),
    connectionWarnings: agentConnectionWarnings(agent, connections),
  };
}

function blockersOf(
  { archived }: AgentRecordSchema,
  found: { hasCredential: boolean; modelKnown: boolean | null; hasResources: boolean },
): AgentStateSchema['blockers'] {
  const blockers: AgentStateSchema['blockers'] = [];
  if (!found.hasCredential) {
    blockers.push({
      code: 'PROVIDER_CREDENTIAL_MISSING',
      field: 'tier',
      message: 'Configure the selected model provider credential.',
    });
  }
  if (found.modelKnown === false) {
    blockers.push({ code: 'MODEL_UNAVAILABLE', field: 'tier', message: 'The selected model is not available.' });
  }
  if (!found.hasResources) {
    blockers.push({
      code: 'AGENT_INVALID',
      field: 'resources',
      message: 'Agent instructions or resources cannot be loaded. Inspect resources before running.',
    });
  }
  if (archived) {
    blockers.push({
      code: 'AGENT_CONFLICT',
      field: 'archived',
      message: 'Restore this archived Agent before starting work.',
    });
  }
  return blockers;
}
