import type { Marks } from '../marks.js';
import type { AgentStore } from '../store/agent-store.js';
import type { AgentSessions } from './agent-sessions.js';

const HOUR_MS = 60 * 60 * 1_000;

export interface SessionCleanup {
  readonly agents: Pick<AgentStore, 'list'>;
  readonly sessions: Pick<AgentSessions, 'cleanup'>;
  readonly marks: Marks;
}

/** Cleans up the conversations of all idle agents every hour. Gives the function that ends it. */
export function cleanSessionsHourly(services: SessionCleanup): () => void {
  const stopping = new AbortController();
  let isCleaning = false;
  const timer = setInterval(async () => {
    if (isCleaning) return;
    isCleaning = true;
    await cleanSessions(services, stopping.signal);
    isCleaning = false;
  }, HOUR_MS);
  timer.unref();
  stopping.signal.addEventListener('abort', () => clearInterval(timer));
  return () => stopping.abort();
}

/** One agent after the other. None of them, and no failure, keeps the others from it. */
async function cleanSessions({ agents, sessions, marks }: SessionCleanup, signal: AbortSignal): Promise<void> {
  try {
    for (const { id } of await agents.list()) {
      if (signal.aborted) return;
      if (!marks.admits('cleaning', id)) continue;
      await marks
        .during('cleaning', id, () => sessions.cleanup(id))
        .catch((error) => console.error(`The conversations of ${id} were not cleaned up:`, error));
    }
  } catch (error) {
    console.error('No conversations were cleaned up:', error);
  }
}
