import type { ResourceIssueSchema } from '../../../contracts/agents/agent-state.js';
import { Button } from '../../shared/kit/button.js';
import { t } from '../../shared/language/translate.js';
import { useScreenNavigation } from '../../shared/screen-navigation.js';
import type { RepairMode } from './resource-repair.js';

interface Props {
  issues: readonly ResourceIssueSchema[];
  onMode: (mode: RepairMode) => void;
}

export const IssueList = ({ issues, onMode }: Props) => (
  <ul aria-label={t('Resource issues')} className="divide-y divide-line border-y border-line">
    {issues.map((issue) => (
      <li key={issue.id} className="grid gap-2 py-3">
        <div className="wrap-anywhere">
          <p className="font-medium">{issue.resource}</p>
          <p className="text-pretty text-ink-2">{explained(issue)}</p>
        </div>
        <div className="flex flex-wrap gap-2">
          <Remedies issue={issue} onMode={onMode} />
        </div>
      </li>
    ))}
  </ul>
);

/** What the host says of an account that nobody has assigned yet is for the agent, which is to ask the user for it. */
const explained = ({ id, message }: ResourceIssueSchema): string =>
  id.startsWith('requirement:')
    ? t('This Agent was made for an account of this service. Connect one, then choose it among the enabled resources.')
    : t(message);

/** The most direct way comes first. */
function Remedies({ issue: { kind, connectionId }, onMode }: { issue: ResourceIssueSchema; onMode: Props['onMode'] }) {
  const navigation = useScreenNavigation();
  const leads = navigation && connectionId !== undefined;
  return (
    <>
      {leads && (
        <Button look="line" onClick={() => navigation.openAccount(connectionId)}>
          {t('Fix connection / permissions')}
        </Button>
      )}
      {kind === 'inputs' ? (
        <Button look="line" onClick={() => onMode('inputs')}>
          {t('Reset file access')}
        </Button>
      ) : (
        <Button look={leads ? 'quiet' : 'line'} onClick={() => onMode('resources')}>
          {t('Review enabled resources')}
        </Button>
      )}
      {kind === 'connection' && navigation && (
        <Button onClick={() => navigation.openResources('connections')}>{t('Manage connections')}</Button>
      )}
    </>
  );
}
