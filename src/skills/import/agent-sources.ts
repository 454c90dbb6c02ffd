import { isAbsolute, join, resolve, sep } from 'node:path';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { AgentRequestContext } from '../../contracts/call.js';
import type { ImportSkillSchema } from '../../contracts/skills/library.js';
import { secretPlaces } from '../../formats/secret-places.js';
import { canonicalPath, isInside } from '../../kernel/canonical-path.js';

/** Who knows where an agent may read. */
export interface AgentPlaces {
  get(agentId: string): Promise<Pick<AgentRecordSchema, 'directory' | 'inputs'>>;
}

/**
 * An agent may have been misled by what it read. What it makes a skill of is a program that the user has installed, an
 * address, or something that it may read itself: never a program of its own making, nor the secrets of the application.
 */
export async function refuseClosedSource(
  { source, method, content }: Pick<ImportSkillSchema, 'source' | 'method' | 'content'>,
  { agentId, root }: AgentRequestContext,
  { agents, dataDirectory }: { readonly agents: AgentPlaces; readonly dataDirectory: string },
): Promise<void> {
  if (content?.trim()) return;
  const program = method === 'cli' || source.startsWith('cli:') ? source.replace(/^cli:/, '').trim() : undefined;
  if (program !== undefined) {
    if (/^[\w+-][\w.+-]*$/.test(program)) return;
    throw new Error('Name a command that is installed on this computer, without its folder.');
  }
  if (!isAbsolute(source)) return;

  const path = await canonicalPath(source);
  const { directory, inputs } = await agents.get(agentId);
  const open = [directory, ...inputs.map((input) => resolve(directory, input)), ...(root === undefined ? [] : [root])];
  const places = await Promise.all(open.map(canonicalPath));
  const closed = secretPlaces.map((name) => join(dataDirectory, name));
  const touchesSecrets = (await Promise.all(closed.map(canonicalPath))).some(
    (secret) => isInside(secret, path) || isInside(path, secret),
  );
  const isOpen = places.some((place) => isInside(place, path)) && !path.split(sep).includes('.ruravo');
  if (!isOpen || touchesSecrets) {
    throw new Error("This path is outside the Agent's working directory and selected input paths.");
  }
}
