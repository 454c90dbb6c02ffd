import { createContext, use } from 'react';
import type { ResourceIssueSchema } from '../../contracts/agents/agent-state.js';
import type { ScheduleSummarySchema } from '../../contracts/schedules/schedule.js';
import type { AgentDirectoryRow } from '../shared/agent-directory.js';
import type { Bridge } from '../shared/bridge.js';
import type { Library } from './library/library.js';

/** What stands above the page. An agent that is to be deleted stays as the user has seen it. */
export type PageDialog =
  | { about: 'schedules'; agentId?: string }
  | { about: 'transfer'; agentId?: string }
  | { about: 'repair'; agentId: string; known: readonly ResourceIssueSchema[] }
  | { about: 'deletion'; agent: AgentDirectoryRow };

interface Page {
  api: Bridge;
  library: Library;
  open: (dialog: PageDialog) => void;
}
export const PageContext = createContext<Page | undefined>(undefined);

/** What every row of the table can reach. */
export function usePage(): Page {
  const page = use(PageContext);
  if (!page) throw new Error('This view belongs into the agents page.');
  return page;
}

/** The schedules of all agents; without any as long as they have not been read. */
export interface Schedules {
  rows: readonly ScheduleSummarySchema[] | undefined;
  hasFailed: boolean;
}
export const SchedulesContext = createContext<Schedules>({ rows: undefined, hasFailed: false });
