import { type OutputEntrySchema, REMOVED_OUTPUT_GROUP } from '../../../contracts/outputs/output-listing.js';
import type { Group } from '../browser/read-listing.js';
import type { Preview } from './read-preview.js';

interface Surroundings {
  entries?: readonly OutputEntrySchema[];
  group?: Group | undefined;
}

/** The agent that can say more about a report; null when nobody knows one. */
export function reportOwner(
  path: string,
  preview: Pick<Preview, 'attribution'> | undefined,
  { entries = [], group }: Surroundings = {},
): string | null {
  if (preview?.attribution !== undefined) return preview.attribution?.agentId ?? null;
  const listed = entries.find((entry) => entry.path === path)?.attribution?.agentId;
  if (listed) return listed;
  const [top, owner] = path.split('/');
  if (top === 'removed') return null;
  if (group && group !== REMOVED_OUTPUT_GROUP) return group;
  return (top === 'agents' && owner) || null;
}
