import { type OutputEntrySchema, REMOVED_OUTPUT_GROUP } from '../../../contracts/outputs/output-listing.js';
import type { Bridge } from '../../shared/bridge.js';
import type { Input } from '../../shared/operations.js';
import { pagesOf } from '../../shared/read-pages.js';

/** An agent, `REMOVED_OUTPUT_GROUP`, or null for the files of no agent. */
export type Group = string | null;

export interface Place {
  /** Undefined among all groups. */
  readonly group: Group | undefined;
  /** Files at any depth, the latest first. Otherwise what stands in one folder. */
  readonly flat: boolean;
  /** Empty for the folder in which the group begins. */
  readonly directory: string;
}

export interface Listing {
  readonly groups: readonly Group[];
  /** Among all groups, every file there is. */
  readonly entries: readonly OutputEntrySchema[];
}

/** Of a long listing, `onBeginning` gets what is seen first while the rest is being read. */
export async function readListing(
  api: Bridge,
  place: Place,
  signal: AbortSignal,
  onBeginning: (beginning: Listing) => void,
): Promise<Listing> {
  if (place.group !== undefined) {
    const begin = (entries: Listing['entries']) => onBeginning({ groups: [], entries });
    return { groups: [], entries: await readEntries(api, inputOf(place), signal, begin) };
  }
  const groups: Group[] = [];
  for await (const { agentIds } of pagesOf(api, 'output.groups', {}, { signal })) groups.push(...agentIds);
  onBeginning({ groups, entries: [] });
  return { groups, entries: await readEntries(api, { flat: true }, signal) };
}

async function readEntries(
  api: Bridge,
  input: Input<'output.list'>,
  signal: AbortSignal,
  onBeginning?: (entries: OutputEntrySchema[]) => void,
): Promise<OutputEntrySchema[]> {
  const entries: OutputEntrySchema[] = [];
  for await (const page of pagesOf(api, 'output.list', input, { signal })) {
    entries.push(...page.entries);
    if (entries.length === page.entries.length) onBeginning?.([...entries]);
  }
  return entries;
}

const inputOf = ({ group, flat, directory }: Place): Input<'output.list'> =>
  group === REMOVED_OUTPUT_GROUP
    ? { directory: directory || 'removed', flat }
    : { directory, flat, agentId: group ?? null };
