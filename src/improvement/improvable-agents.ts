import type { AgentRecordSchema } from '../contracts/agents/agent.js';
import type {
  ImprovementChangeSchema,
  ImprovementPrepareSchema,
  ImprovementSummarySchema,
} from '../contracts/improvement/improvement.js';
import type { AgentState } from './versions/agent-state.js';
import type { ImprovementSource } from './versions/improvement-source.js';

/** What a review by a model asks of the agent that it is to improve. */
export interface ImprovableAgents {
  /** The agent as it is now. Refused while it works, and when it is no longer the one that the caller has seen. */
  read(agentId: string, expectedRevision?: number): Promise<{ agent: AgentRecordSchema; state: AgentState }>;
  /** Keeps the change for the user to look at. The agent stays as it is. */
  prepare(request: ImprovementPrepareSchema, source?: ImprovementSource): Promise<ImprovementSummarySchema>;
  /** Lets the agent work with what was prepared. */
  apply(request: ImprovementChangeSchema, source?: ImprovementSource): Promise<ImprovementSummarySchema>;
}
