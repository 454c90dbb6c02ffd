import type { MessageEntry, SessionEntry } from './entries.js';
import { currentBranch } from './projection.js';

/** What the model still knows of a conversation. */
export interface ModelHistory {
  /** Stands for everything before `messages`. */
  readonly summary: string | undefined;
  readonly messages: readonly MessageEntry[];
  /** How many of the messages are older than the summary. */
  readonly kept: number;
}

export function modelHistory(entries: readonly SessionEntry[]): ModelHistory {
  const branch = currentBranch(entries);
  const position = branch.findLastIndex((entry) => entry.type === 'compaction');
  const compaction = branch[position];
  if (compaction?.type !== 'compaction') return { summary: undefined, messages: branch.filter(isMessage), kept: 0 };

  const first = branch.findIndex((entry) => entry.id === compaction.firstKeptId);
  const kept = first < 0 ? [] : branch.slice(first, position).filter(isMessage);
  return {
    summary: compaction.summary,
    messages: [...kept, ...branch.slice(position).filter(isMessage)],
    kept: kept.length,
  };
}

const isMessage = (entry: SessionEntry): entry is MessageEntry => entry.type === 'message';
