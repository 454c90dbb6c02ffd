import type { SessionCleanupSchema } from '../../contracts/agents/sessions.js';
import type { AgentFolder } from '../../formats/execution-files.js';
import { groupBy } from '../../kernel/group.js';
import type { AgentJson } from '../agent-json.js';
import { holdsMessages } from './conversation-file.js';
import { findSessionFile, purgeFile, sessionFiles, trashFile } from './session-files.js';
import { type SessionEntry, type SessionIndex, withEntry } from './session-index.js';
import type { Turn } from './turns.js';

const DAY_MS = 24 * 60 * 60 * 1_000;
/** How long a scheduled conversation stays, and then any in the trash. */
const KEPT_DAYS = 30;
/** The latest conversations of each schedule stay longer. */
const KEPT_RUNS = 10;
/** How many conversations one clean-up moves or deletes: the agent's files are locked meanwhile. */
const MAX_STEPS = 10;

/**
 * Moves conversations to the trash that nobody will miss, and deletes those that have lain there long enough. The index
 * tells of a move before it is made, and of a deletion afterwards: what a killed process has begun, the next one finishes.
 */
export async function cleanUp(
  agent: AgentFolder,
  indexFile: AgentJson<SessionIndex>,
  turns: readonly Turn[],
  now: number,
): Promise<SessionCleanupSchema> {
  const { directory } = agent;
  const index = await indexFile.read(agent);
  const files = await sessionFiles(directory);
  const inUse = new Set([index.selected, ...index.scopes.values()]);
  const bySession = groupBy(turns, ({ sessionId }) => sessionId);
  const latest = latestSince(index.entries);
  const save = (entry: SessionEntry) => indexFile.revise(agent, (current) => withEntry(current, entry));
  const done = { moved: 0, purged: 0 };
  for (const entry of index.entries) {
    if (done.moved + done.purged === MAX_STEPS) break;
    if (entry.purged || entry.protected || entry.scope === 'legacy' || inUse.has(entry.id)) continue;
    if (entry.trashedAt !== null) {
      if (files.has(entry.id)) await trashFile(directory, entry.id);
      if (!(Date.parse(entry.trashedAt) < now - KEPT_DAYS * DAY_MS)) continue;
      await purgeFile(directory, entry.id);
      await save({ ...entry, purged: true });
      done.purged++;
      continue;
    }
    const own = bySession.get(entry.id);
    const isOld = own
      ? entry.createdAt < (latest.get(entry.scope) ?? '') && wentWell(own, now)
      : await isForgotten(entry, directory, now);
    if (isOld) {
      await findSessionFile(directory, entry.id); // refuses what a person has to look at first
      await save({ ...entry, trashedAt: new Date(now).toISOString() });
      await trashFile(directory, entry.id);
      done.moved++;
    }
  }
  return done;
}

/** Whether nothing was ever said in a conversation that is older than a day. */
async function isForgotten({ id, touchedAt }: SessionEntry, directory: string, now: number): Promise<boolean> {
  if (!(Date.parse(touchedAt) < now - DAY_MS)) return false;
  const path = await findSessionFile(directory, id);
  return path === undefined || !(await holdsMessages(path));
}

const wentWell = (turns: readonly Turn[], now: number): boolean =>
  turns.every(({ status, at }) => status === 'succeeded' && Date.parse(at) < now - KEPT_DAYS * DAY_MS);

/** For each schedule the time from which on its conversations are the latest ones. */
function latestSince(entries: readonly SessionEntry[]): ReadonlyMap<string, string> {
  const since = new Map<string, string>();
  const runs = entries.filter(({ scope, trashedAt }) => trashedAt === null && scope.startsWith('schedule:'));
  for (const [scope, own] of groupBy(runs, (entry) => entry.scope)) {
    const times = own.map(({ createdAt }) => createdAt).sort();
    since.set(scope, times.at(-KEPT_RUNS) ?? '');
  }
  return since;
}
