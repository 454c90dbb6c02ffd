/*
 * Picks those of the agent's known issues that concern files and lists their messages in a
 * warning.
 */
import type { Bridge } from '../../shared/bridge.js';
import { Notice } from '../../shared/kit/notice.js';
import { t } from '../../shared/language/translate.js';
import { useResourceIssues } from '../issues/use-resource-issues.js';

/** Names the agent's files that its runs go without, until somebody has mended them. */
export function LeftOutFiles({ api, agentId }: { api: Bridge; agentId: string }) {
  // Until the issues have been read the list is empty, so no warning shows.
  const { issues = [] } = useResourceIssues(api, agentId);
  // The kind of an issue is told by the start of its id; others are passed over here.
  const leftOut = issues.filter(({ id }) => id.startsWith('file:'));
  if (leftOut.length === 0) return null;
  return (
    <div className="px-6 pb-3">
      <Notice tone="warn">
        <p>{t('This Agent works without some of its files.')}</p>
        <ul className="wrap-anywhere">
          {leftOut.map(({ id, message }) => (
            <li key={id}>{message}</li>
          ))}
        </ul>
      </Notice>
    </div>
  );
}
