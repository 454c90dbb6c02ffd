import type { z } from 'zod';
import type { AgentStateEvent } from './agents/agent-state-event.js';
import type { OperationId } from './catalogue.js';
import { errorLine, shownAs } from './error-line.js';
import type { ErrorCode, Failure } from './failure.js';

/** All there is to know of one operation: registry, help and handler types are derived from it. */
export type Operation = Described & Permission;

interface Described {
  /** The first sentence stands alone: listings show nothing more. */
  readonly summary: string;
  readonly input: z.ZodType;
  readonly reply: z.ZodType;
  /** Codes beside those that every operation can answer. */
  readonly errors: readonly ErrorCode[];
  /** What a caller must know and the schemas cannot say. */
  readonly constraints?: readonly string[];
  readonly examples: readonly string[];
  /** How to confirm the effect. */
  readonly verify?: string;
  /** What the host sees to before it answers. */
  readonly needs?: readonly Need[];
  /** What a repetition with the same key gets: the reply kept by the dispatcher, or what the service's own receipt says. */
  readonly repeat?: 'replayed' | 'receipted';
  /** What a request without a key is told, where every request needs one. */
  readonly needsKey?: string;
  /** The event that windows get after a success. When neither input nor reply names an agent, it reloads their lists. */
  readonly tells?: AgentStateEvent['kind'];
  /** The agent is another one afterwards, so its conversation ends. What was only suggested says `applied: null`. */
  readonly replacesAgent?: true;
  /** For how many milliseconds the client waits in silence; 5,000 without it. */
  readonly patience?: number;
  /** What a request takes of that which belongs to all. One run of an agent gets only so much. */
  readonly takes?: 'schedule' | 'agent' | 'test';
  /** The input holds a secret, which must not stand among a program's arguments. */
  readonly secret?: true;
  /** What the user reads while an agent asks for it, after it was done, and after it failed. */
  readonly labels?: readonly [running: string, succeeded: string, failed: string];
  /** What the evidence of the asking run keeps of the reply, an `OperationEffectSchema`. What does not fit leaves nothing. */
  readonly effect?: (data: never) => unknown;
}

/**
 * Whether an operation changes anything, and whether an agent may ask for it. What looks at the run itself stands among
 * the host's rules. Wherever any agent gets an answer, the contract says what that shows, and what it would change.
 */
type Permission =
  | { readonly mutation: false; readonly agents: 'allowed'; readonly shows: Shown; readonly changes?: never }
  | { readonly mutation: true; readonly agents: 'allowed'; readonly shows: Shown; readonly changes: Changed }
  | {
      readonly mutation: boolean;
      readonly agents: Barred & { readonly everyone?: never };
      readonly shows: Shown;
      readonly changes?: Changed;
    }
  | {
      readonly mutation: boolean;
      readonly agents: Barred & { readonly everyone: true };
      readonly shows?: Shown;
      readonly changes?: Changed;
    };

/**
 * What an agent would change, since it gains nothing through what is not its own.
 * - own: what no other agent reads, what waits for the user's review, or the workspace ontology, which notes whose data it holds
 * - shared: what other agents read; the host's list of shared texts then asks for the name of the text
 * - texts: what the agent goes by that the input names: instructions, skills, settings
 * - agent: anything else of it, such as its work
 * - task: what it is to do once the user has looked at it; others read it, too
 * - work: what it does, from now on or at set times
 * - request: who goes on with what the user has asked for
 * - schedule: the schedule that the input names
 * - run: the execution that the input names
 * - account: the account that the input names
 * - user: what the user has set up for all
 */
export type Changed =
  'own' | 'shared' | 'texts' | 'agent' | 'task' | 'work' | 'request' | 'schedule' | 'run' | 'account' | 'user';

/**
 * Whose data is in a reply. Data of the user's accounts can be in all that agents have made, and is noted for the run that
 * is shown it.
 * - nothing: only what the application itself or its user has to say, or what the asking agent has just sent
 * - names: who there is, and what for
 * - agents: states of agents and of their runs
 * - texts: what agents go by: instructions, skills, settings
 * - schedules: what agents are to do at set times
 * - conversations: what was said to an agent, and its answers
 * - shared: what agents have written for all: requests for accounts, guides, connectors, notes on network logs
 * - outputs: names of published files
 * - work: what a run has made: its answer, its evidence, a published file
 * - knowledge: the workspace ontology
 * - accounts: what an account holds, which the user has to approve before
 */
export type Shown =
  | 'nothing'
  | 'names'
  | 'agents'
  | 'texts'
  | 'schedules'
  | 'conversations'
  | 'shared'
  | 'outputs'
  | 'work'
  | 'knowledge'
  | 'accounts';

/** "workspace": refused while the workspace folder changes. "selections": every agent first has its choice of resources. */
export type Need = 'workspace' | 'selections';

/** The patience for what waits for a server, a model or another program. */
export const LONG_WAIT_MS = 130_000;

/** Refuses the requests of running agents, in words that tell where the user can do the thing instead. */
export interface Barred {
  readonly refuse: string;
  /** AGENT_PROTECTED unless said otherwise. */
  readonly code?: ErrorCode;
  /** Holds for the agent that creates agents too, which otherwise acts with the user's authority. */
  readonly everyone?: true;
  /** Where several reasons apply, an agent is told the first. This one comes first of all unless it names what precedes it. */
  readonly after?: 'size' | 'everything';
}

/** Operations that belong together. Their names stand in `catalogue.ts`. */
export type Family = { readonly [Id in OperationId]?: Operation };

/** Thrown to end an operation with a failure, of which the host makes the record. */
export class Refusal extends Error {
  override readonly name = 'Refusal';
  constructor(
    readonly code: ErrorCode,
    readonly detail?: string,
    readonly fields: readonly string[] = [],
    /** The only changes that a built record may see. */
    readonly amend?: Partial<Pick<Failure['error'], 'message' | 'retryable' | 'partialState' | 'nextActions'>>,
  ) {
    super(detail ?? code);
  }

  /** Keeps what has led to it, for the log and for what the user can mend of it. */
  because(cause: unknown): this {
    this.cause = cause;
    return this;
  }

  [shownAs](): string {
    return errorLine(this);
  }
}

/** For an operation that exists, and that nobody here answers yet. */
export const notOffered = (operation: string): Refusal =>
  new Refusal('APP_UNAVAILABLE', undefined, [], {
    message: `This version of the application does not offer ${operation}. Nothing was done.`,
    retryable: false,
    partialState: 'unchanged',
    nextActions: [{ type: 'operation', value: 'capabilities.list' }],
  });
