import { CircleDashed, History, LoaderCircle, Pause, Pencil, Play, Square, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';
import type { ScheduleSummarySchema } from '../../../contracts/schedules/schedule.js';
import { AgentAvatar } from '../../shared/avatar/agent-avatar.js';
import { agentName } from '../../shared/avatar/agent-texts.js';
import { Badge } from '../../shared/kit/badge.js';
import { Button } from '../../shared/kit/button.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { rowOf, useFact } from '../../shared/workspace.js';
import type { Control, ScheduleDesk } from './schedule-desk.js';
import { dateIn, frequency } from './schedule-texts.js';

interface Props {
  schedule: ScheduleSummarySchema;
  desk: ScheduleDesk;
  /** Asks the user first. */
  onDelete: () => void;
  /** The runs of the schedule, when they are shown. */
  children: ReactNode;
}

export function ScheduleCard({ schedule, desk, onDelete, children }: Props) {
  const { id, name, agentId, state, running, timeZone, promptPreview } = schedule;
  const busy = useStore(desk, (each) => each.busy);
  const isEditing = useStore(desk, ({ draft }) => draft !== undefined);
  const isEnabled = state === 'enabled';
  const control = (action: Control) => () => void desk.control(id, action);
  return (
    <FocusKeeper
      aria-label={t('Schedule {v0}', { v0: id })}
      className="grid gap-2 rounded-lg border border-line px-4 py-3"
    >
      <header className="flex items-start gap-2">
        <div className="min-w-0 flex-1">
          <h3 className="font-semibold wrap-anywhere">{name}</h3>
          <p className="flex flex-wrap items-center gap-1.5 text-xs text-ink-3">
            <AgentMark agentId={agentId} /> · {frequency(schedule)} · {timeZone}
          </p>
        </div>
        <State state={state} running={running} />
      </header>
      <p className="text-pretty wrap-anywhere whitespace-pre-line text-ink-2">{promptPreview}</p>
      <div className="-mr-2 -mb-1 flex flex-wrap items-center gap-1">
        <p className="mr-auto pr-3 tabular-nums">{outlook(schedule)}</p>
        <Button icon={Pencil} busy={busy} disabled={isEditing || running} onClick={() => void desk.edit(id)}>
          {t('Edit')}
        </Button>
        {state !== 'completed' && (
          <Button icon={isEnabled ? Pause : Play} busy={busy} onClick={control(isEnabled ? 'pause' : 'resume')}>
            {isEnabled ? t('Pause') : t('Resume')}
          </Button>
        )}
        {running && (
          <Button icon={Square} busy={busy} onClick={control('stop')}>
            {t('Stop current run')}
          </Button>
        )}
        <Button icon={History} busy={busy} onClick={() => desk.set({ history: id })}>
          {t('History')}
        </Button>
        <Button icon={Trash2} look="risky" busy={busy} onClick={onDelete}>
          {t('Delete schedule')}
        </Button>
      </div>
      {children}
    </FocusKeeper>
  );
}

function outlook({ state, nextRunAt, timeZone }: ScheduleSummarySchema): string {
  if (state === 'enabled' && nextRunAt) return t('Next run: {v0}', { v0: dateIn(timeZone, nextRunAt) });
  return state === 'completed' ? t('No more runs scheduled.') : t('Future runs are paused.');
}

const icons = { enabled: Play, paused: Pause, cancelled: CircleDashed, completed: Square } as const;

function State({ state, running }: Pick<ScheduleSummarySchema, 'state' | 'running'>) {
  if (!running) return <Badge icon={icons[state]}>{t(state)}</Badge>;
  return (
    <span className="[&_svg]:animate-turn">
      <Badge tone="info" icon={LoaderCircle}>
        {t('Running · {v0}', { v0: t(state) })}
      </Badge>
    </span>
  );
}

/** Nobody knows the name of an agent that is gone. */
function AgentMark({ agentId }: { agentId: string }) {
  const agent = useFact((state) => rowOf(state, agentId));
  if (!agent) return agentId;
  return (
    <>
      <AgentAvatar target={agent} size="xs" />
      {agentName(agent)}
    </>
  );
}
