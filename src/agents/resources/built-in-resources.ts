import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { ResourcePathSchema } from '../../contracts/agents/resources.js';
import { builtinResources } from '../built-in-texts.js';

/**
 * The texts of an agent that takes none from its folder: those that it comes with, those of its improved version, or the
 * improved ones in the places of the others. Null for an agent that works with its folder.
 */
export function builtinFor({
  id,
  ownership,
  harnessResources,
}: Pick<AgentRecordSchema, 'id' | 'ownership' | 'harnessResources'>): ReadonlyMap<string, string> | null {
  const shipped = ownership === 'system' ? (builtinResources(id) ?? new Map<string, string>()) : null;
  if (!harnessResources) return shipped;
  const versioned = new Map(Object.entries(harnessResources));
  const merged = new Map<string, string>();
  for (const [path, text] of shipped ?? []) {
    const isImprovable = ResourcePathSchema.safeParse(path).success;
    const kept = isImprovable ? versioned.get(path) : text;
    if (kept !== undefined) merged.set(path, kept);
  }
  for (const [path, text] of versioned) if (!merged.has(path)) merged.set(path, text);
  return merged;
}
