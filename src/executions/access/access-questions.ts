import type { AgentContext } from '../../contracts/agents/agent-context.js';
import type { WorkerEventOf } from '../../contracts/executions/worker-messages.js';
import type { Execution } from '../execution.js';
import type { WorkerPool } from '../workers/worker-pool.js';

export type FileAccessAuthorizer = (
  context: AgentContext,
  paths: readonly string[],
  execution: Pick<Execution, 'profile' | 'workspaceDirectory'> & { readonly id: string },
) => boolean | Promise<boolean>;
export type DisclosureAuthorizer = (
  context: AgentContext,
  destination: WorkerEventOf<'disclosure_request'>['destination'],
) => boolean | Promise<boolean>;

/** Whether an agent may read some files, open any address, or send account data to a model. Whatever is unclear means no. */
export class AccessQuestions {
  constructor(
    private readonly workers: WorkerPool,
    private readonly authorities: {
      readonly fileAccess?: FileAccessAuthorizer;
      readonly disclosure?: DisclosureAuthorizer;
    },
  ) {}

  async answerFileAccess(execution: Execution, { callId, paths }: WorkerEventOf<'file_access_request'>): Promise<void> {
    const allowed = await this.#judge(execution, (context) => this.authorities.fileAccess?.(context, paths, execution));
    const { id: executionId, target } = execution;
    this.workers.send(target.id, { type: 'file_access_result', executionId, callId, allowed });
  }

  async answerDisclosure(
    execution: Execution,
    { callId, destination }: WorkerEventOf<'disclosure_request'>,
  ): Promise<void> {
    const allowed = await this.#judge(execution, (context) => this.authorities.disclosure?.(context, destination));
    const { id: executionId, target } = execution;
    this.workers.send(target.id, { type: 'disclosure_result', executionId, callId, allowed });
  }

  async answerWebAccess(execution: Execution, { callId }: WorkerEventOf<'web_access_request'>): Promise<void> {
    const allowed = await this.#judge(
      execution,
      ({ connectionSources = [], hasHeardOfAccounts }) => connectionSources.length === 0 && !hasHeardOfAccounts,
    );
    const { id: executionId, target } = execution;
    this.workers.send(target.id, { type: 'web_access_result', executionId, callId, allowed });
  }

  async #judge(
    execution: Execution,
    ask: (context: AgentContext) => boolean | undefined | Promise<boolean>,
  ): Promise<boolean> {
    if (!execution.agentContext || !execution.isWorking) return false;
    try {
      const allowed = await ask(execution.agentContext);
      return allowed === true && execution.isWorking; // a yes that comes after a stop is none
    } catch (error) {
      console.error(`A permission of ${execution.target.id} could not be judged:`, error);
      return false;
    }
  }
}
