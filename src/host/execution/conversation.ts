import { sessionCompatibilityKey } from '../../kernel/session-key.js';
import type { AgentDemand, ConversationChoice } from './demand.js';
import { readSessionIndex, restoreSessionIndex } from './session-index.js';

export const backUpSessionIndex = async ({ services, agent }: AgentDemand) => ({
  sessionIndex: await readSessionIndex(services.agents, agent.id),
});

export async function chooseConversation({
  services,
  agent,
  request,
}: AgentDemand): Promise<{ conversation: ConversationChoice }> {
  const { intent, activationScope = 'manual', expectedSessionId, expectedSessionRevision } = request;
  const compatibilityKey = sessionCompatibilityKey(agent);
  const conversation =
    intent === 'conversation'
      ? await services.sessions.begin(agent.id, 'chat', {
          fresh: false,
          expected: expectedSessionId,
          expectedRevision: expectedSessionRevision,
          compatibilityKey,
        })
      : await services.sessions.begin(agent.id, activationScope, { fresh: agent.new, compatibilityKey });
  return { conversation };
}

export const forgetConversation = ({
  services,
  agent,
  sessionIndex,
}: AgentDemand & { sessionIndex: Buffer | undefined }): Promise<void> =>
  restoreSessionIndex(services.agents, agent.id, sessionIndex);
