import { t } from '../../shared/language/translate.js';
import { rowOf, type Workspace } from '../../shared/workspace.js';

/** Begins a conversation with the agent as it is now, with a task in the composer that the user sends or changes. */
export async function tryAgent({ store, directory }: Workspace, agentId: string): Promise<void> {
  await directory.renew([agentId]);
  const agent = rowOf(store.state, agentId);
  if (!agent) throw new Error(t('The target Agent is unavailable. Return to the Agents list and refresh.'));
  const { chats } = store.state;
  if (!(await chats.newSession(agent, true))) {
    throw new Error(t('Could not start a new session. Your request is still here.'));
  }
  if (chats.get(agentId).draft.trim()) return;
  const example = t('Please give a short example that demonstrates your latest improvement.');
  chats.prefillSuggestion(agentId, agent.defaultTask.trim() || example);
}
