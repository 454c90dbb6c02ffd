import { lstat } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { Connections } from '../../connections/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { sha256 } from '../../kernel/json.js';

/** Changes with everything on which an agent's abilities rest: its settings, instructions, inputs and accounts. */
export async function fingerprintOf(agent: AgentRecordSchema, connections: Connections): Promise<string> {
  const { revision, directory, inputs, connectionSources: sources, enabledConnectors } = agent;
  const files = await Promise.all(['AGENTS.md', ...inputs].map((path) => fileMark(directory, path)));
  const environment = connections
    .list()
    .filter(
      ({ id, connectorId }) =>
        enabledConnectors.includes(connectorId) || sources?.some(({ connectionId }) => connectionId === id),
    )
    .map(({ id, revision, enabled, auth }) => ({ id, revision, enabled, auth }));
  return sha256(JSON.stringify({ revision, files, sources, environment }));
}

/** A link counts as itself: what it leads to may change at any time. */
async function fileMark(directory: string, path: string) {
  try {
    const entry = await lstat(resolve(directory, path));
    return [path, entry.mtimeMs, entry.size, entry.isSymbolicLink()];
  } catch {
    return [path, 'unavailable'];
  }
}
