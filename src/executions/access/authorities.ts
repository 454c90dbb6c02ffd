import type { Execution } from '../execution.js';
import type { OperationInvoker } from '../operation-calls.js';
import type { DisclosureAuthorizer, FileAccessAuthorizer } from './access-questions.js';

/** Who decides for running agents. Where nobody does, the answer is no. */
export interface Authorities {
  readonly invoke: OperationInvoker;
  readonly fileAccess: FileAccessAuthorizer;
  readonly disclosure: DisclosureAuthorizer;
  /** Gives back what an execution holds of others. It has ended. */
  readonly release: (execution: Execution) => void;
  /** Whether what they show is judged for its layout. */
  readonly isDiagnosed: () => boolean;
}
