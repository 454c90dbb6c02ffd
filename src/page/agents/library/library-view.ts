import { builtInAgentGroup, type builtInAgentGroups } from '../../../contracts/agents/organization.js';
import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import { agentName } from '../../shared/avatar/agent-texts.js';
import { sortRows } from '../../shared/kit/sort.js';
import { t } from '../../shared/language/translate.js';

type BuiltInGroup = (typeof builtInAgentGroups)[number]['id'];
/** A group of the user is named "group:" and its id. */
export type ViewKey = 'all' | 'favorites' | 'attention' | BuiltInGroup | `group:${string}` | 'ungrouped' | 'archived';

/** How the agents page is filtered and sorted. */
export interface LibraryView {
  view: ViewKey;
  query: string;
  /** Empty for every status. */
  status: AgentDirectoryRow['status'] | '';
  sort: 'name' | 'created';
}
export const defaultLibraryView: LibraryView = { view: 'all', query: '', status: '', sort: 'name' };

/** Archived agents are in a view of their own, and in no other. */
export function isInView(agent: AgentDirectoryRow, view: ViewKey): boolean {
  if (agent.archived !== (view === 'archived')) return false;
  switch (view) {
    case 'all':
    case 'archived':
      return true;
    case 'favorites':
      return agent.favorite;
    case 'attention':
      return agent.status === 'Needs setup' || agent.resourceIssueCount > 0;
    case 'ungrouped':
      return agent.ownership === 'user' && agent.groupId === null;
    default:
      return agent.ownership === 'system' ? builtInAgentGroup(agent.id) === view : `group:${agent.groupId}` === view;
  }
}

/** Agents of the same name or age keep the order of the directory. */
export const sortAgents = (agents: readonly AgentDirectoryRow[], sort: LibraryView['sort']): AgentDirectoryRow[] =>
  sort === 'name' ? sortRows(agents, agentName) : sortRows(agents, ({ createdAt }) => createdAt || null, true);

export function filterAgentLibrary(
  agents: readonly AgentDirectoryRow[],
  { view, query, status }: Omit<LibraryView, 'sort'>,
): AgentDirectoryRow[] {
  const wanted = query.trim().toLocaleLowerCase();
  return agents.filter(
    (agent) =>
      isInView(agent, view) && (!status || agent.status === status) && (!wanted || textOf(agent).includes(wanted)),
  );
}

/** System agents are found by what they are called on the screen too. */
function textOf(agent: AgentDirectoryRow): string {
  const { name, description, task, ownership } = agent;
  const shown = ownership === 'system' ? [t(description), t(task)] : [];
  return [name, description, task, agentName(agent), ...shown].join(' ').toLocaleLowerCase();
}
