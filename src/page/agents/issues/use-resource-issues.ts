import { useEffect } from 'react';
import { ask, type Bridge, otherwise } from '../../shared/bridge.js';
import { t } from '../../shared/language/translate.js';
import { useReading } from '../../shared/use-reading.js';
import { useRefreshOn } from '../../shared/use-refresh-on.js';
import { rowOf, useFact, useWorkspace } from '../../shared/workspace.js';
import { useAgentNews } from './use-agent-news.js';

const EVERY_MS = 15_000;

/** What an agent will miss when it runs, kept fresh. Another key has it read again. */
export function useResourceIssues(api: Bridge, agentId: string, refreshKey?: string) {
  const { data, error, refresh } = useReading(agentId, () => readIssues(api, agentId), EVERY_MS);
  useAgentNews(api, agentId, refresh);
  useRefreshOn(refreshKey, refresh);

  const { directory } = useWorkspace();
  const listed = useFact((state) => rowOf(state, agentId)?.resourceIssueCount);
  const count = data?.length;
  useEffect(() => {
    // The list of the agents hears of no change to an account.
    if (count !== undefined && listed !== undefined && count !== listed)
      void directory.renew([agentId]).catch(() => {});
  }, [directory, agentId, count, listed]);
  return { issues: data, error, refresh };
}

async function readIssues(api: Bridge, agentId: string) {
  const state = await ask(api, 'agents.state', { agentId }).catch(otherwise(t('Could not check resources.')));
  return state.resourceIssues;
}
