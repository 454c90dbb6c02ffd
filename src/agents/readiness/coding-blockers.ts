import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { AgentStateSchema } from '../../contracts/agents/agent-state.js';
import { isFolder } from '../../kernel/make-folder.js';

/** Code in a project can do whatever the user can, so no account data may come near it. */
export const accountsWhileCoding = 'Use a separate coding Agent without managed connected data or task accounts.';

export const isBoundWhileCoding = ({ coding, ownership, connections = [] }: AgentRecordSchema): boolean =>
  !!coding && (ownership === 'system' || connections.length > 0);

/** What keeps an agent from working in its project. */
export async function codingBlockers(agent: AgentRecordSchema): Promise<AgentStateSchema['blockers']> {
  const blockers: AgentStateSchema['blockers'] = [];
  if (isBoundWhileCoding(agent)) {
    blockers.push({ code: 'AGENT_PROTECTED', field: 'coding', message: accountsWhileCoding });
  }
  if (agent.coding && !(await isFolder(agent.coding.projectDirectory))) {
    const message = `The coding project ${JSON.stringify(agent.coding.projectDirectory)} is no folder. Correct its path in Agent Settings.`;
    blockers.push({ code: 'AGENT_INVALID', field: 'coding', message });
  }
  return blockers;
}
