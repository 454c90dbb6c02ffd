import type { AgentContext } from '../../contracts/agents/agent-context.js';
import type { WorkerEventOf } from '../../contracts/executions/worker-messages.js';
import type { Execution } from '../execution.js';
import type { OperationInvoker } from '../operation-calls.js';

/** Whether an agent may read all of these files now, or at least hear their names. */
export type FileAccessAuthorizer = (
  context: AgentContext,
  paths: readonly string[],
  execution: Pick<Execution, 'profile' | 'workspaceDirectory'> & { readonly id: string },
  namesOnly?: boolean,
) => boolean | Promise<boolean>;

/** Who decides for running agents. Where nobody does, the answer is no. */
export interface Authorities {
  readonly invoke: OperationInvoker;
  readonly fileAccess: FileAccessAuthorizer;
  /** Whether the data of the user's accounts may go to this model now. */
  readonly disclosure: (
    context: AgentContext,
    destination: WorkerEventOf<'disclosure_request'>['destination'],
  ) => boolean | Promise<boolean>;
  /** Keeps the agent as it is before it replaces one of its own texts. */
  readonly ownChange: (
    context: AgentContext,
    change: Pick<WorkerEventOf<'own_change_request'>, 'path' | 'text'>,
    execution: { readonly id: string },
  ) => Promise<boolean>;
  /** Gives back what an execution that has ended holds of others. */
  readonly release: (execution: Execution) => void;
  /** Whether what agents show is judged for its layout. */
  readonly isDiagnosed: () => boolean;
}
