import type { AgentChange } from '../../agents/service.js';
import { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { invalid } from '../../contracts/agents/refusals.js';
import { isVersionedPath } from '../../contracts/agents/resources.js';
import { MAX_RESOURCE_BYTES, MAX_RESOURCE_FILES } from '../../formats/agent-resources.js';
import { type AgentState, versionedConfig } from './agent-state.js';
import { type Parts, stateOf } from './parts.js';

/** The agent as it is, with the file that would be lost. */
export async function stateBefore(parts: Parts, agent: AgentRecordSchema, { file }: AgentChange): Promise<AgentState> {
  const { config, resources } = await stateOf(parts, agent);
  if (file?.before?.includes(NO_TEXT) && !resources.has(file.path)) {
    throw invalid(`${file.path} holds more than text, so it cannot be kept. The user replaces it.`);
  }
  return withRoom({ config, resources: withFile(resources, file?.path, file?.before) });
}

/** What the change makes of the agent's state. */
export const stateAfter = ({ config, resources }: AgentState, { record, file }: AgentChange): AgentState =>
  withRoom({
    config: record ? versionedConfig(AgentRecordSchema.parse(record)) : config,
    resources: withFile(resources, file?.path, file?.after),
  });

/** Stands for bytes that are no text. */
const NO_TEXT = '\uFFFD';

function withFile(
  resources: AgentState['resources'],
  path: string | undefined,
  text: string | null | undefined,
): AgentState['resources'] {
  if (path === undefined || !isVersionedPath(path)) return resources;
  const others = [...resources].filter(([other]) => other !== path);
  return new Map(text == null ? others : [...others, [path, text]]);
}

/** A version that is larger cannot be read again. */
function withRoom(state: AgentState): AgentState {
  const { resources } = state;
  const bytes = [...resources.values()].reduce((sum, text) => sum + Buffer.byteLength(text), 0);
  if (resources.size <= MAX_RESOURCE_FILES && bytes <= MAX_RESOURCE_BYTES) return state;
  throw invalid('The Agent has too many resources to keep its present version. The user changes it in its folder.');
}
