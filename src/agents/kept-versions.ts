import type { AgentRecordSchema } from '../contracts/agents/agent.js';
import type { AgentRequestContext } from '../contracts/call.js';

/** What is about to become of an agent. */
export interface AgentChange {
  /** The agent's record with other settings. */
  readonly record?: AgentRecordSchema;
  /** One of the agent's files with another text; null stands for no file. */
  readonly file?: { readonly path: string; readonly before: string | null; readonly after: string | null };
}

/** The run that asks for a change. */
export type AskingRun = Pick<AgentRequestContext, 'agentId' | 'executionId'>;

/** Called in the agent's turn, right before the change is written. Whatever it throws prevents the change. */
export type BeforeChange = (agent: AgentRecordSchema, change: AgentChange) => Promise<void>;

/** Where agents stay as they were before another agent, or they themselves, have changed them. */
export interface KeptVersions {
  /** Gives what keeps the agent before a change that a run asks for. What the user does by hand needs none. */
  before(run: AskingRun | undefined): Promise<BeforeChange | undefined>;
  /** The run has just made this agent: until somebody else changes it, nothing in it is worth keeping. */
  noteMade(run: AskingRun, agentId: string): Promise<void>;
}
