import { conflict } from '../../contracts/agents/refusals.js';
import { ExecutionStartSchema } from '../../contracts/executions/execution.js';
import type { ImprovementChangeSchema, ImprovementSelectSchema } from '../../contracts/improvement/improvement.js';
import { Refusal } from '../../contracts/operation.js';
import { cutText } from '../../kernel/text.js';
import { isVersion, type Parts } from './parts.js';

const KEPT_TRIALS = 20;

/** The run that tries out the active change, without any account. */
export function trialStart(parts: Parts, request: ImprovementChangeSchema): Promise<ExecutionStartSchema> {
  const { agentId, improvementId, expectedRevision } = request;
  return parts.agents.access(agentId, { expectedRevision }, async (agent) => {
    const { afterCommit, trialPrompt } = await parts.proposals.load(agent, improvementId, true);
    if (agent.activeImprovementId !== improvementId || !(await isVersion(parts, agent, afterCommit))) {
      throw conflict('Trial requires the unchanged active improvement.');
    }
    if (!trialPrompt) {
      throw new Refusal('AGENT_INVALID', 'No trial was proposed. Prepare a concrete trial before starting work.');
    }
    return ExecutionStartSchema.parse({
      target: { id: agent.id, name: cutText(agent.name, { units: 80 }), kind: 'agent' },
      prompt: trialPrompt,
      intent: 'activation',
      expectedSessionId: null,
      connectionIds: [],
    });
  });
}

export function recordTrial(
  parts: Parts,
  { agentId, improvementId }: ImprovementSelectSchema,
  executionId: string,
): Promise<void> {
  return parts.agents.access(agentId, {}, async (agent) => {
    const proposal = await parts.proposals.load(agent, improvementId, true);
    const earlier = proposal.trialExecutionIds.filter((id) => id !== executionId);
    const trialExecutionIds = [...earlier, executionId].slice(-KEPT_TRIALS);
    await parts.proposals.save(agent, { ...proposal, trialExecutionIds });
  });
}
