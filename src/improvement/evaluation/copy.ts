import type { AgentStore } from '../../agents/service.js';
import type { Envelope } from '../../contracts/failure.js';
import type { OfferedId } from '../../contracts/families.js';
import type { AgentRuntime, ExecutionRecords, OperationRequest } from '../../executions/service.js';
import type { SettingsStore } from '../../settings/service.js';

/** A second application in this process, over a folder of its own. It is as real as the first one. */
export interface Copy {
  /** Asks the copy as its user would. */
  readonly ask: (operation: OfferedId, input: object) => Promise<Envelope>;
  readonly services: {
    readonly store: SettingsStore;
    readonly agents: AgentStore;
    readonly runtime: AgentRuntime;
    readonly records: ExecutionRecords;
  };
  /** Ends everything that the copy has begun. Its folder stays. */
  close(): Promise<void>;
}

export interface CopyTerms {
  /** The folder of the copy's data and of its workspace. */
  readonly directory: string;
  /** What a run may take. */
  readonly timeoutMs: number;
  /** Throws for what running agents of the copy must not do. */
  readonly policy: (request: OperationRequest) => void;
}

/** Opens a copy that has the providers and sign-ins of the user, and nothing else that is theirs. */
export type OpenCopy = (terms: CopyTerms) => Promise<Copy>;
