import type { AgentFolder } from '../../formats/execution-files.js';
import { readHeader, sessionFiles } from './session-files.js';
import { newEntry, type SessionEntry, type SessionIndex } from './session-index.js';
import type { Turn } from './turns.js';

/** The conversations that the index does not know: those of executions first, then those of which only a file tells. */
export async function unlistedSessions(
  { directory }: AgentFolder,
  { entries }: SessionIndex,
  turns: readonly Turn[],
  now: string,
): Promise<SessionEntry[]> {
  const known = new Set(entries.map(({ id }) => id));
  const found: SessionEntry[] = [];
  const add = (id: string, at: string) => {
    known.add(id);
    found.push(newEntry(id, 'legacy', at));
  };
  for (const { sessionId, at } of turns) if (!known.has(sessionId)) add(sessionId, at);
  for (const [id, [path]] of await sessionFiles(directory)) {
    if (known.has(id) || path === undefined) continue;
    const header = await readHeader(path).catch(() => undefined); // told to whoever selects it
    add(id, header && !Number.isNaN(Date.parse(header.timestamp)) ? header.timestamp : now);
  }
  return found;
}

/** The index with those of the found conversations that it still lacks. */
export function withUnlisted(index: SessionIndex, found: readonly SessionEntry[]): SessionIndex {
  const known = new Set(index.entries.map(({ id }) => id));
  const missing = found.filter(({ id }) => !known.has(id));
  return missing.length === 0 ? index : { ...index, entries: [...index.entries, ...missing] };
}
