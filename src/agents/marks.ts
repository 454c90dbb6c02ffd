import type { ErrorCode } from '../contracts/failure.js';
import { Refusal } from '../contracts/operation.js';

/** What goes on with an agent, and keeps other work away from it. */
export type Mark =
  /** A run of the agent, or a change of its conversation, is being prepared. */
  | 'starting'
  /** The agent is being archived or restored. */
  | 'organizing'
  /** A model works on the agent's instructions and skills. */
  | 'improving'
  | 'deleting';

/** With which words one work is refused while another goes on; `null` when both may go on side by side. */
type Answer = readonly [code: ErrorCode, detail?: string] | null;

/** One work with an agent: the mark that stands while it lasts, and what keeps it out. */
interface Rule extends Readonly<Record<Mark | 'running', Answer>> {
  readonly marks: Mark | null;
}

const no = null;
const busy: Answer = ['EXECUTION_BUSY'];
const conflict = (detail: string): Answer => ['AGENT_CONFLICT', detail];
const soon: Answer = ['EXECUTION_BUSY', 'Agent activation is being prepared.'];
const acts: Answer = ['EXECUTION_BUSY', "Finish or stop this Agent's active work before archiving or restoring."];
const goes = conflict('Agent deletion is in progress.');
const twice = conflict('Deletion is already in progress.');
const talks = conflict('Wait for the current task to finish.');
const works = conflict("Wait for this Agent's execution to finish before improving it.");
const drafts = conflict("Wait for this Agent's execution to finish before preparing changes.");
const changes = conflict("Stop or finish the Agent's active execution before changing its version.");
const restores = conflict('Finish the active execution before restoring this Agent.');

/** Where several reasons apply, the one further to the left is told. */
const rules = {
  // The runtime refuses a second run itself, since it can name the first.
  run: { marks: 'starting', starting: busy, organizing: busy, improving: busy, deleting: goes, running: no },
  conversation: { marks: 'starting', starting: busy, organizing: no, improving: no, deleting: no, running: no },
  cleaning: { marks: 'starting', starting: busy, organizing: no, improving: no, deleting: busy, running: busy },
  archiving: { marks: 'organizing', starting: acts, organizing: acts, improving: no, deleting: acts, running: acts },
  // What runs is stopped.
  deletion: { marks: 'deleting', starting: soon, organizing: soon, improving: no, deleting: twice, running: no },
  evolution: { marks: 'improving', starting: busy, organizing: no, improving: busy, deleting: busy, running: busy },

  // These hold the agent's files for a moment, so nobody has to know of them.
  conversationFiles: { marks: no, starting: no, organizing: no, improving: no, deleting: talks, running: talks },
  evolvedFiles: { marks: no, starting: works, organizing: no, improving: no, deleting: works, running: works },
  proposal: { marks: no, starting: drafts, organizing: no, improving: no, deleting: drafts, running: drafts },
  versionChange: { marks: no, starting: changes, organizing: no, improving: no, deleting: changes, running: changes },
  restoration: { marks: no, starting: restores, organizing: no, improving: no, deleting: restores, running: restores },

  // A task that is due waits as long as its agent is busy, and is left out when the agent is on its way out.
  dueTask: { marks: no, starting: busy, organizing: no, improving: busy, deleting: no, running: busy },
  schedule: { marks: no, starting: no, organizing: busy, improving: no, deleting: busy, running: no },
} satisfies Record<string, Rule>;

/** What can be begun with an agent. */
export type Work = keyof typeof rules;

/**
 * What is under way and keeps other work out. Kept in memory only. Whoever begins something is asked and marked in one
 * step, so that two never pass each other.
 */
export class Marks {
  readonly #agents: Readonly<Record<Mark, Set<string>>> = {
    starting: new Set(),
    organizing: new Set(),
    improving: new Set(),
    deleting: new Set(),
  };
  #switchingWorkspace = false;
  #removingConnection = false;

  constructor(private readonly isRunning: (agentId: string) => boolean) {}

  /** Does the work under its mark, whatever comes of it. Refuses at once when something keeps it out. */
  async during<Result>(work: Work, agentId: string, task: () => Promise<Result>): Promise<Result> {
    this.admit(work, agentId);
    const { marks } = rules[work];
    if (marks === null) return task();
    this.#agents[marks].add(agentId);
    try {
      return await task();
    } finally {
      this.#agents[marks].delete(agentId);
    }
  }

  /** Throws when something keeps the work out now. */
  admit(work: Work, agentId: string): void {
    const answer = this.#answer(work, agentId);
    if (answer) throw new Refusal(...answer);
  }

  admits(work: Work, agentId: string): boolean {
    return this.#answer(work, agentId) === null;
  }

  #answer(work: Work, agentId: string): Answer {
    const { marks: _, running, ...marked }: Rule = rules[work];
    for (const [mark, answer] of Object.entries(marked) as [Mark, Answer][]) {
      if (answer && this.has(mark, agentId)) return answer;
    }
    return running && this.isRunning(agentId) ? running : null;
  }

  has(mark: Mark, agentId: string): boolean {
    return this.#agents[mark].has(agentId);
  }

  /** Whether any agent is marked so; without a mark, whether anything is done with any of them. */
  any(mark?: Mark): boolean {
    const sets = mark ? [this.#agents[mark]] : Object.values(this.#agents);
    return sets.some(({ size }) => size > 0);
  }

  /** Another workspace folder is being saved: nothing begins that works in it. */
  get switchingWorkspace(): boolean {
    return this.#switchingWorkspace;
  }

  /** An account is being removed, with what hangs on it: only what runs can be watched and stopped. */
  get removingConnection(): boolean {
    return this.#removingConnection;
  }

  async whileSwitchingWorkspace<Result>(task: () => Promise<Result>): Promise<Result> {
    this.#switchingWorkspace = true;
    try {
      return await task();
    } finally {
      this.#switchingWorkspace = false;
    }
  }

  async whileRemovingConnection<Result>(task: () => Promise<Result>): Promise<Result> {
    if (this.#switchingWorkspace) throw new Refusal('EXECUTION_BUSY');
    this.#removingConnection = true;
    try {
      return await task();
    } finally {
      this.#removingConnection = false;
    }
  }
}
