import { join } from 'node:path';
import { SessionManager } from '@ulmira/pi-runtime';
import type { AgentContext } from '../contracts/agents/agent-context.js';

/** The saved conversation of the agent, kept open from one execution to the next unless somebody edits its file. */
export class Conversation {
  #manager: SessionManager | undefined;

  /** Gives the conversation that the context names. One that begins has its file when this returns. */
  open({ cwd, sessionId, sessionFile }: AgentContext): SessionManager {
    const known = this.#manager;
    if (known && known.getSessionId() === sessionId && known.isCurrent) return known;
    this.#manager = undefined;
    const folder = join(cwd, '.ruravo', 'sessions');
    const manager = sessionFile
      ? SessionManager.open(sessionFile, folder, cwd)
      : SessionManager.create(cwd, folder, { id: sessionId });
    if (manager.getSessionId() !== sessionId) throw new Error('Saved conversation identity is invalid.');
    this.#manager = manager;
    return manager;
  }

  /** What could not be written is in memory only: the next execution reads the file anew. */
  forget(): void {
    this.#manager = undefined;
  }
}
