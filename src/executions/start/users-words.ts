import { defaultGuidance } from '../../agents/service.js';
import type { Connections } from '../../connections/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { usersWordsIn } from '../../contracts/executions/users-words.js';

/** What the user has written of a task. The window also offers texts as messages that an agent can have written. */
export function usersWordsOf(
  task: string,
  agent: AgentRecordSchema,
  connections: Pick<Connections, 'guidedTasks'>,
): string {
  const offered = new Set(
    [...connections.guidedTasks(agent.id), ...ownTexts(agent)].flatMap((text) => linesOf(text).map(trimmed)),
  );
  return linesOf(usersWordsIn(task))
    .filter((line) => !offered.has(trimmed(line)))
    .join('\n');
}

/** Of an agent that has changed itself while it knew of accounts. */
const ownTexts = (agent: AgentRecordSchema): string[] =>
  agent.connectionSources?.length
    ? [agent.defaultTask, ...defaultGuidance(agent).flatMap(({ items }) => items.map(({ prompt }) => prompt))]
    : [];

const linesOf = (text: string): string[] => text.split('\n');
const trimmed = (line: string): string => line.trim();
