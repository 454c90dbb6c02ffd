import type { AgentRecordSchema } from '../../../contracts/agents/agent.js';
import { emptyResourceSelection } from '../../../contracts/agents/resource-selection.js';
import {
  includesConnectionSources,
  mergeConnectionSources,
} from '../../../contracts/connections/connection-bindings.js';
import { ask, type Bridge } from '../../shared/bridge.js';
import { ask as assistant } from '../../shared/chat-target.js';
import { readPages } from '../../shared/read-pages.js';

type SetupAgent = Pick<AgentRecordSchema, 'id' | 'revision' | 'enabledConnectors' | 'resourceSelection'>;

/** What the primary assistant may use. Rejects when that changes while it is read. */
export const readSetupAgent = async (api: Bridge, signal?: AbortSignal): Promise<SetupAgent> =>
  JSON.parse(await readPages(api, 'agents.inspect', { agentId: assistant.id }, signal, CHANGED));

const CHANGED = 'Agent details changed. Refresh and retry.';

export const setupResourceSelected = (
  { enabledConnectors, resourceSelection }: SetupAgent,
  connectionId: string,
  connectorId: string,
  capabilities: readonly string[],
): boolean =>
  enabledConnectors.includes(connectorId) &&
  includesConnectionSources(resourceSelection?.connections, [{ connectionId, capabilities: [...capabilities] }]);

/** Lets the assistant use the account, and changes nothing else that it may use. */
export async function enableSetupResource(
  api: Bridge,
  connectionId: string,
  connectorId: string,
  capabilities: readonly string[],
): Promise<void> {
  const agent = await readSetupAgent(api);
  if (setupResourceSelected(agent, connectionId, connectorId, capabilities)) return;
  const { id: agentId, revision: expectedRevision, resourceSelection = emptyResourceSelection() } = agent;
  const enabledConnectors = [...new Set([...agent.enabledConnectors, connectorId])];
  const connections = mergeConnectionSources(resourceSelection.connections, [
    { connectionId, capabilities: [...capabilities] },
  ]);
  const patch = { enabledConnectors, resourceSelection: { ...resourceSelection, connections } };
  await ask(api, 'agents.update', { agentId, expectedRevision, patch });
}
