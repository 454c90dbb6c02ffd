import type { ConnectionBindingsSchema } from './connections/connection-bindings.js';

/** The run from which an agent asks. A request without it is the user's own. */
export interface AgentRequestContext {
  readonly agentId: string;
  readonly executionId: string;
  /** Resolves when the run has ended: it asks for nothing more then. */
  readonly ended?: Promise<void>;
  /** The run's workspace folder and output folder, fixed at its start. */
  readonly workspace: string | undefined;
  readonly root: string | undefined;
  /** The accounts whose data the run has seen so far. */
  readonly connectionSources: ConnectionBindingsSchema;
  /** Whether the run has read names, lists or notes that can hold account data. */
  readonly hasHeardOfAccounts?: boolean;
  /** Whether the run has the authority of the user for this request. */
  readonly administers?: boolean;
  /** Whether account data may go to the run's model. */
  readonly mayHearOfAccounts: () => Promise<boolean>;
  /** What the user has said in the run's conversation. */
  readonly usersWords: () => Promise<string>;
  /** Whether the user wants the run to give work to that agent. */
  readonly mayGiveWork: (agentId: string) => Promise<boolean>;
}

/** What the host knows of a request beside its input. */
export interface Call {
  readonly agent?: AgentRequestContext;
  /** Ends with the run that asks; the user's requests run to their end. */
  readonly signal?: AbortSignal;
  /** The input as it was sent, without the defaults that its contract fills in. */
  readonly sent?: unknown;
  /** Names the request, so that a repeated one does no work twice. */
  readonly key?: string;
  /** False when the application starts work by itself: scheduled runs and continued handoffs. */
  readonly userStarted: boolean;
  /**
   * Whether the user is behind it: in person, by a schedule of their own, or by a conversation that was handed over. Only a run
   * that begins so can act with the user's authority.
   */
  readonly actsForUser: boolean;
  /** The improvement that a trial run tries out. */
  readonly trialGuard?: { readonly agentId: string; readonly expectedRevision: number; readonly improvementId: string };
  /** What of the request the user has written, when an agent has added to it. */
  readonly usersWords?: string;
  /** The conversation from which the request was handed over. */
  readonly begunIn?: string;
  /** What the user had said when an agent planned the request. */
  readonly plannedWords?: string;
  /** The accounts whose data the request carries over from another run. */
  readonly handoffSources: ConnectionBindingsSchema;
  /** Whether the run that the request comes from had heard of accounts, so that something of them can be in it. */
  readonly hasHeardOfAccounts?: boolean;
}
