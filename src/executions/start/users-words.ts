import { defaultGuidance } from '../../agents/service.js';
import type { Connections } from '../../connections/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { usersWordsIn, withoutLinesOf } from '../../contracts/executions/users-words.js';

/** What the user has written of a task. The window also offers texts as messages that an agent can have written. */
export function usersWordsOf(
  task: string,
  agent: AgentRecordSchema,
  connections: Pick<Connections, 'guidedTasks'>,
): string {
  return withoutLinesOf(usersWordsIn(task), [...connections.guidedTasks(agent.id), ...ownTexts(agent)]);
}

/** Of an agent that has changed itself while it knew of accounts. */
const ownTexts = (agent: AgentRecordSchema): string[] =>
  agent.connectionSources?.length
    ? [agent.defaultTask, ...defaultGuidance(agent).flatMap(({ items }) => items.map(({ prompt }) => prompt))]
    : [];
