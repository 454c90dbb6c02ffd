import type { AgentContext } from '../../contracts/agents/agent-context.js';
import type { WorkerEventOf } from '../../contracts/executions/worker-messages.js';
import type { Execution } from '../execution.js';
import type { WorkerPool } from '../workers/worker-pool.js';
import type { Authorities } from './authorities.js';

type Question = WorkerEventOf<
  'file_access_request' | 'disclosure_request' | 'web_access_request' | 'own_change_request'
>;

const answerTo = {
  file_access_request: 'file_access_result',
  disclosure_request: 'disclosure_result',
  web_access_request: 'web_access_result',
  own_change_request: 'own_change_result',
} as const;

/**
 * Whether an agent may read some files, open any address, send account data to a model, or change its own texts. Whatever is
 * unclear means no.
 */
export class AccessQuestions {
  constructor(
    private readonly workers: WorkerPool,
    private readonly authorities: Partial<Pick<Authorities, 'fileAccess' | 'disclosure' | 'ownChange'>>,
  ) {}

  async answer(execution: Execution, question: Question): Promise<void> {
    const { type, callId } = question;
    const allowed = await this.#judge(execution, question);
    const { id: executionId, target } = execution;
    this.workers.send(target.id, { type: answerTo[type], executionId, callId, allowed });
  }

  async #judge(execution: Execution, question: Question): Promise<boolean> {
    const { agentContext: context } = execution;
    if (!context || !execution.isWorking) return false;
    try {
      const allowed = await this.#ask(execution, context, question);
      return allowed === true && execution.isWorking; // a yes that comes after a stop is none
    } catch (error) {
      console.error(`A permission of ${execution.target.id} could not be judged:`, error);
      return false;
    }
  }

  #ask(execution: Execution, context: AgentContext, question: Question): boolean | undefined | Promise<boolean> {
    switch (question.type) {
      case 'file_access_request':
        return this.authorities.fileAccess?.(context, question.paths, execution, question.namesOnly);
      case 'disclosure_request':
        return this.authorities.disclosure?.(context, question.destination);
      case 'web_access_request':
        return !context.connectionSources?.length && !context.hasHeardOfAccounts;
      case 'own_change_request':
        return this.authorities.ownChange?.(context, question, execution);
    }
  }
}
