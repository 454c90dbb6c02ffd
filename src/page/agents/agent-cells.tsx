import { Archive, CircleCheck, CircleDashed, LoaderCircle, TriangleAlert } from 'lucide-react';
import { use } from 'react';
import type { AgentDirectoryRow } from '../shared/agent-directory.js';
import { AgentAvatar } from '../shared/avatar/agent-avatar.js';
import { agentName, agentTask } from '../shared/avatar/agent-texts.js';
import { phrase, t } from '../shared/language/translate.js';
import { useScreenNavigation } from '../shared/screen-navigation.js';
import { RowMarks } from './library/row-marks.js';
import { SchedulesContext, usePage } from './page-context.js';
import { scheduleSummary } from './schedules/schedule-summary.js';

interface Props {
  agent: AgentDirectoryRow;
}

export function AgentCell({ agent }: Props) {
  const { library } = usePage();
  const navigation = useScreenNavigation();
  const { id, ownership, archived, status } = agent;
  return (
    <div className="flex items-center gap-2">
      <RowMarks library={library} agent={agent} />
      <AgentAvatar target={agent} size="md" running={status === 'Running' && !archived} />
      <div className="min-w-0">
        <button
          type="button"
          title={agentName(agent)}
          disabled={archived}
          onClick={() => navigation?.showConversation(id)}
          className="block max-w-full truncate rounded-sm font-medium hover:not-disabled:underline"
        >
          {agentName(agent)}
        </button>
        <p className="truncate text-xs text-ink-3">{ownership === 'system' ? t('System · protected') : id.slice(-8)}</p>
      </div>
    </div>
  );
}

const Task = ({ agent }: Props) => (
  <p title={agentTask(agent)} className="truncate text-ink-2">
    {agentTask(agent)}
  </p>
);

export const TaskCell = ({ agent }: Props) => (
  <>
    <Task agent={agent} />
    <ScheduleSummary agentId={agent.id} />
  </>
);

/** Where the status has no column of its own. */
export const WorkCell = ({ agent }: Props) => (
  <>
    <Task agent={agent} />
    <div className="flex items-center gap-3">
      <StatusCell agent={agent} />
      <ScheduleSummary agentId={agent.id} />
    </div>
  </>
);

function ScheduleSummary({ agentId }: { agentId: string }) {
  const { open } = usePage();
  const { rows, hasFailed } = use(SchedulesContext);
  const own = rows?.filter((row) => row.agentId === agentId);
  return (
    <button
      type="button"
      title={t('Open this Agent’s schedules. Times are shown in your local time zone.')}
      disabled={!rows && !hasFailed}
      onClick={() => open({ about: 'schedules', agentId })}
      className="min-h-6 max-w-full truncate rounded-md text-left text-xs text-ink-3 hover:not-disabled:text-ink hover:not-disabled:underline"
    >
      {scheduleSummary(own, hasFailed)}
    </button>
  );
}

const statuses = {
  Archived: { label: phrase('Archived'), icon: Archive, look: 'text-ink-3' },
  Running: { label: phrase('Running'), icon: LoaderCircle, look: 'text-accent-ink [&>svg]:animate-turn' },
  'Check setup': { label: phrase('Check setup'), icon: TriangleAlert, look: 'text-warn-ink' },
  Ready: { label: phrase('Ready'), icon: CircleCheck, look: 'text-ok-ink' },
  'Needs setup': { label: phrase('Needs setup'), icon: CircleDashed, look: 'text-warn-ink' },
} as const;

function statusOf({ archived, status, resourceIssueCount }: AgentDirectoryRow): keyof typeof statuses {
  if (archived) return 'Archived';
  return status !== 'Running' && resourceIssueCount > 0 ? 'Check setup' : status;
}

export function StatusCell({ agent }: Props) {
  const { open } = usePage();
  const { label, icon: Icon, look } = statuses[statusOf(agent)];
  const content = (
    <>
      <Icon aria-hidden className="size-4 shrink-0" strokeWidth={1.75} />
      {t(label)}
    </>
  );
  const className = `flex shrink-0 items-center gap-1.5 ${look}`;
  if (label !== 'Check setup') return <span className={className}>{content}</span>;
  return (
    <button
      type="button"
      title={t('Fix resource issues')}
      onClick={() => open({ about: 'repair', agentId: agent.id, known: [] })}
      className={`${className} min-h-6 rounded-md hover:underline`}
    >
      {content}
    </button>
  );
}

/** In a narrow window: everything about an agent, one below the other. */
export const WholeCell = ({ agent }: Props) => (
  <div className="grid grid-cols-1">
    <AgentCell agent={agent} />
    <div className="mt-1 flex items-start gap-3">
      <div className="min-w-0 flex-1">
        <TaskCell agent={agent} />
      </div>
      <StatusCell agent={agent} />
    </div>
  </div>
);
