import type { Message } from '../types.js';
import type { SessionEntry } from './entries.js';

export interface ProjectedEntry {
  readonly entry: SessionEntry;
  /** What the entry adds to the conversation that a person reads. */
  readonly messages: readonly Message[];
}

/** The whole conversation in order, also what the model knows only as a summary. */
export function buildSessionProjection(entries: readonly SessionEntry[]): ProjectedEntry[] {
  return currentBranch(entries).map((entry) => ({
    entry,
    messages: entry.type === 'message' ? [entry.message] : [],
  }));
}

/** The entries from the first to the last one, along their parents. */
export function currentBranch(entries: readonly SessionEntry[]): SessionEntry[] {
  const branch: SessionEntry[] = [];
  for (let position = entries.length - 1; position >= 0; ) {
    const entry = entries[position];
    if (!entry) break;
    branch.push(entry);
    if (entry.parentId === null) break;
    let parent = position - 1;
    while (parent >= 0 && entries[parent]?.id !== entry.parentId) parent -= 1;
    // A parent whose line was damaged is passed over, or everything before it would be lost with it.
    position = parent >= 0 ? parent : position - 1;
  }
  return branch.reverse();
}
