import { TriangleAlert } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import { IconButton } from '../../shared/kit/icon-button.js';
import { t } from '../../shared/language/translate.js';
import { usePage } from '../page-context.js';
import { concernsAccount } from './resource-issue-entry.js';
import { useResourceIssues } from './use-resource-issues.js';

/** Rows that are only scrolled past ask for nothing. */
const STAY_MS = 300;

interface Props {
  agent: AgentDirectoryRow;
}

/** In the row of an agent that misses one of its accounts. */
export function IssueButton({ agent }: Props) {
  const [stays, setStays] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setStays(true), STAY_MS);
    return () => clearTimeout(timer);
  }, []);
  return stays && <RepairButton agent={agent} />;
}

/** The dialog of this button belongs to the page: an agent that has been repaired may leave the list at once. */
function RepairButton({ agent: { id, revision, resourceIssueCount } }: Props) {
  const { api, open } = usePage();
  const { issues } = useResourceIssues(api, id, `${revision} ${resourceIssueCount}`);
  if (!issues?.some(concernsAccount)) return null;
  return (
    <IconButton
      icon={TriangleAlert}
      label={t('Fix resource issues')}
      onClick={() => open({ about: 'repair', agentId: id, known: issues })}
      className="text-warn-ink"
    />
  );
}
