import type { AgentDirectoryRow } from '../shared/agent-directory.js';

/** How the agents page is filtered and sorted. */
export interface LibraryView {
  /** A group of the user is named "group:" and its id. */
  view:
    | 'all'
    | 'favorites'
    | 'attention'
    | 'archived'
    | 'ungrouped'
    | 'system'
    | 'knowledge'
    | 'vopra'
    | `group:${string}`;
  query: string;
  status: AgentDirectoryRow['status'] | '';
  sort: 'name' | 'created';
}

export const defaultLibraryView: LibraryView = { view: 'all', query: '', status: '', sort: 'name' };
