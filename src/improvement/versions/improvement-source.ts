import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { conflict } from '../../contracts/agents/refusals.js';

/** What a long piece of work on an improvement began with. What it makes fits only as long as that holds. */
export interface ImprovementSource {
  /** The agent's folder. */
  readonly directory: string;
  /** The `stateDigest` of the agent. */
  readonly fingerprint: string;
  readonly signal?: AbortSignal | undefined;
}

/** Throws once the work was cancelled, or when the agent is that of another workspace. */
export function assertSource({ directory }: Pick<AgentRecordSchema, 'directory'>, source?: ImprovementSource): void {
  if (source?.signal?.aborted) throw conflict('Improvement was cancelled. Retry when the application is ready.');
  if (source && source.directory !== directory) {
    throw conflict('Workspace changed while improving the Agent. Reopen it in the original workspace and retry.');
  }
}

/**
 * Paid work is not thrown away because the agent was marked or put into a group meanwhile, which raises its revision, too:
 * the fingerprint tells whether its version is still the same.
 */
export const revisionOf = (expectedRevision: number, source?: ImprovementSource): { expectedRevision?: number } =>
  source ? {} : { expectedRevision };
