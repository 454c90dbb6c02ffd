import { useMemo } from 'react';
import type { AgentRecordSchema } from '../../../../contracts/agents/agent.js';
import type { Bridge } from '../../../shared/bridge.js';
import { loadGlobalResourceCatalog } from '../../../shared/resource-catalog.js';
import { useReading } from '../../../shared/use-reading.js';
import { useEdits } from '../use-edits.js';
import { savedResources } from './agent-resources.js';

/** What one agent may use, and all that there is to choose from. */
export function useResourceChoices(api: Bridge, agent: AgentRecordSchema) {
  const saved = useMemo(() => savedResources(agent), [agent]);
  const [resources, edit] = useEdits(saved);
  const { data: catalog, error, refresh } = useReading('resources', (signal) => loadGlobalResourceCatalog(api, signal));
  return { agent, resources, edit, catalog, error, refresh };
}
export type ResourceChoices = ReturnType<typeof useResourceChoices>;
