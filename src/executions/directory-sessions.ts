import { randomUUID } from 'node:crypto';
import type { AgentContext } from '../contracts/agents/agent-context.js';
import { conflict } from '../contracts/agents/refusals.js';
import { sessionCompatibilityKey } from '../formats/session-key.js';
import type { ExecutionRequest } from './execution.js';
import type { WorkerPool } from './workers/worker-pool.js';

/**
 * The conversation that each agent directory is in. Mostly the agent's session index has chosen it before; this memory
 * decides for contexts without such a choice, and sees to it that no worker goes on with other tools than before.
 */
export class DirectorySessions {
  readonly #sessions = new Map<string, string>();
  readonly #keys = new Map<string, string>();

  constructor(private readonly workers: WorkerPool) {}

  current(directory: string): string | undefined {
    return this.#sessions.get(directory);
  }

  renew(directory: string): string {
    const sessionId = randomUUID();
    this.#sessions.set(directory, sessionId);
    return sessionId;
  }

  forget(directory: string): void {
    this.#sessions.delete(directory);
  }

  /** The session of an execution that is about to begin. It may cost the target its worker. */
  choose(request: ExecutionRequest, context: AgentContext): string {
    const { target, intent = 'conversation', expectedSessionId: expected } = request;
    const { cwd, selectedSessionId: selected } = context;
    if ((this.workers.directoryOf(target.id) ?? cwd) !== cwd) this.workers.drop(target.id);

    const unexpected = expected !== undefined && expected !== (this.current(cwd) ?? null);
    if (!selected && intent === 'conversation' && unexpected) {
      throw conflict('The current session changed. Inspect agents.session before continuing; no message was sent.');
    }
    const key = sessionCompatibilityKey(context);
    if (selected && context.sessionCompatibilityKey !== key) {
      throw conflict('Retained context was not admitted for these coding/data-sharing settings.');
    }
    const before = this.#keys.get(cwd);
    this.#keys.set(cwd, key);
    if (before !== undefined && before !== key) {
      this.workers.drop(target.id);
      this.forget(cwd);
    }
    if (selected) {
      this.#sessions.set(cwd, selected);
      return selected;
    }
    const fresh = intent === 'activation' && context.new;
    return (fresh ? undefined : this.current(cwd)) ?? this.renew(cwd);
  }
}
