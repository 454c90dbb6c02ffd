import { defaultGuidance, type Staff } from '../../agents/service.js';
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

/** The lines of the words that the agent offers to its user as messages. It can change these while it runs. */
export async function offeredLinesIn(
  words: string,
  { id, defaultTask }: Pick<AgentRecordSchema, 'id' | 'defaultTask'>,
  guidance: Pick<Staff['guidance'], 'read'>,
): Promise<string[]> {
  const { groups } = await guidance.read(id).catch(() => ({ groups: [] })); // a broken file offers nothing
  const prompts = groups.flatMap(({ items }) => items.map(({ prompt }) => prompt));
  const written = new Set(withoutLinesOf(words, [defaultTask, ...prompts]).split('\n'));
  return words.split('\n').filter((line) => !written.has(line));
}

/** The texts of an agent that has changed itself while it knew of accounts. */
const ownTexts = (agent: AgentRecordSchema): string[] =>
  agent.connectionSources?.length
    ? [agent.defaultTask, ...defaultGuidance(agent).flatMap(({ items }) => items.map(({ prompt }) => prompt))]
    : [];
