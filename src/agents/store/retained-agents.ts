import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { SYSTEM_AGENT_IDS } from '../../contracts/agents/agent.js';
import { isMissing } from '../../kernel/errors.js';
import type { RegistryAccess } from './registry-file.js';

/**
 * The agents whose files elsewhere must stay: all that are registered, and all whose folder still stands. Undefined while
 * the registry is not there as a whole, as during a restore: then nobody can tell what is left of removed agents.
 */
export async function retainedAgentIds(registry: RegistryAccess): Promise<Set<string> | undefined> {
  const registered = new Set((await registry.read()).agents.map(({ id }) => id));
  if (!SYSTEM_AGENT_IDS.every((id) => registered.has(id))) return undefined;
  const folders = await readdir(join(registry.root, 'agents')).catch((error) => {
    if (isMissing(error)) return [];
    throw error;
  });
  return new Set([...registered, ...folders.flatMap(idOfFolder)]);
}

/** A user agent's folder ends in "-" and a UUID. */
const idOfFolder = (name: string): string[] =>
  name.match(/[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/)?.slice(0, 1) ?? [];
