import type { SessionManager } from '@ulmira/pi-runtime';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { excludedResourceTools } from '../../contracts/agents/resource-selection.js';
import { promptHash, USER_PROMPT_ATTRIBUTION } from '../../formats/conversation-message.js';
import { withExecutionContext } from '../../formats/execution-context.js';
import { agentMemoryContext } from '../../formats/memory-context.js';

/**
 * What the model is sent for a prompt: when and where it is asked, what the user wrote, what the agent remembers and
 * knows. The conversation gets a note of the user's own words first, so that people never see the rest.
 */
export function prepareExecutionPrompt(
  conversation: Pick<SessionManager, 'appendCustomEntry'> | undefined,
  visiblePrompt: string,
  context: AgentContext | undefined,
  executionId: string,
  time = new Date(),
): string {
  const attached = context?.attachedFiles ?? [];
  const canAsk = !excludedResourceTools(context?.resourceSelection).includes('ruruvevev');
  const prompt = [
    withExecutionContext(visiblePrompt, time),
    attached.length ? `\n\nFiles uploaded with this message: ${JSON.stringify(attached)}` : '',
    agentMemoryContext(context, canAsk),
    context?.ontologyContextBlock ? `\n\n${context.ontologyContextBlock}` : '',
    context?.capabilityHarness ? `\nCurrent execution ID: ${executionId}. Own Agent ID: ${context.id}.` : '',
  ].join('');
  const { usersWords } = context ?? {};
  const isWrittenByOthers = usersWords !== undefined && usersWords !== visiblePrompt;
  const note = {
    executionId,
    visiblePrompt,
    modelPromptHash: promptHash(prompt),
    ...(isWrittenByOthers && { usersWords }),
  };
  conversation?.appendCustomEntry(USER_PROMPT_ATTRIBUTION, note);
  return prompt;
}
