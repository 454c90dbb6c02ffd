import { CalendarClock, Plus, RefreshCw } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { ScheduleSummarySchema } from '../../../contracts/schedules/schedule.js';
import type { Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Confirm } from '../../shared/kit/confirm.js';
import { Dialog } from '../../shared/kit/dialog.js';
import { Empty } from '../../shared/kit/empty.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { Notice } from '../../shared/kit/notice.js';
import { Skeleton } from '../../shared/kit/skeleton.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { useActive } from '../../shared/use-active.js';
import { rowOf, useFact, useSettings, useWorkspace, workspaceOf } from '../../shared/workspace.js';
import { RunHistory } from './run-history.js';
import { ScheduleCard } from './schedule-card.js';
import { ScheduleDesk } from './schedule-desk.js';
import { ScheduleEditor } from './schedule-editor.js';

interface Props {
  api: Bridge;
  /** Whose schedules these are; if undefined, those of all agents. */
  agentId: string | undefined;
  onClose: () => void;
}

/** What agents do at set times: what is planned, and what became of it. */
export function SchedulesDialog({ api, agentId, onClose }: Props) {
  useUiLocale();
  const workspace = workspaceOf(useSettings()) ?? '';
  const [desk] = useState(() => new ScheduleDesk(api, `schedule-draft:${workspace}:${agentId ?? ''}`));
  const active = useActive();
  useEffect(() => (active ? desk.start() : undefined), [desk, active]);
  const { schedules, unread, draft, history, busy, error, notice } = useStore(desk, (state) => state);
  const [removing, setRemoving] = useState<ScheduleSummarySchema>();
  const subject = useFact((state) => (agentId ? (rowOf(state, agentId)?.name ?? agentId) : 'All Agents'));
  const { store } = useWorkspace();
  const agentOf = (id: string | undefined) => (id ? rowOf(store.state, id) : undefined);
  const rows = schedules?.filter((row) => !agentId || row.agentId === agentId);
  const failure = error || unread;

  return (
    <Dialog
      title={`${t('Schedules ·')} ${subject}`}
      description={t(
        'Keep the app open to run scheduled tasks. On reopening, missed occurrences combine into one run.',
      )}
      width="settings"
      busy={busy}
      onClose={onClose}
    >
      <FocusKeeper className="grid gap-4 outline-0">
        <div className="flex flex-wrap items-center justify-end gap-2">
          <p className="mr-auto text-ink-2 tabular-nums">
            {rows?.length ?? 0} {t('schedule')}
            {rows?.length !== 1 && t('s')} {t('· updates automatically')}
          </p>
          <Button icon={RefreshCw} look="line" size="md" busy={busy} onClick={() => void desk.refresh()}>
            {t('Refresh')}
          </Button>
          <Button
            icon={Plus}
            look="line"
            size="md"
            busy={busy}
            disabled={draft !== undefined}
            onClick={() => desk.begin(agentOf(agentId ?? store.state.agents[0]?.id))}
          >
            {t('New schedule')}
          </Button>
        </div>
        {(failure || notice) && (
          <div className="sticky top-0 z-10 grid gap-2 bg-raised">
            {failure && (
              <Notice tone="bad">
                <span className="whitespace-pre-line">{failure}</span>
              </Notice>
            )}
            {notice && <Notice tone={draft ? 'info' : 'ok'}>{t(notice)}</Notice>}
          </div>
        )}
        {draft && (
          <ScheduleEditor
            key={draft.config.id}
            draft={draft}
            onChange={(next) => desk.change(next)}
            onAgent={agentId ? undefined : (id) => desk.handOver(agentOf(draft.config.agentId), agentOf(id))}
            busy={busy !== undefined}
            onSave={() => void desk.save()}
            onCancel={() => desk.giveUp()}
          />
        )}
        {!rows && !unread && <Skeleton label={t('Loading schedules…')} rows={3} />}
        {rows?.length === 0 && !unread && !draft && (
          <Empty
            icon={CalendarClock}
            title={t('No schedules configured.')}
            hint={t('Create a scheduled task for this Agent to run later.')}
          />
        )}
        {rows?.map((row) => (
          <ScheduleCard key={row.id} schedule={row} desk={desk} onDelete={() => setRemoving(row)}>
            {history === row.id && <RunHistory api={api} schedule={row} desk={desk} />}
          </ScheduleCard>
        ))}
        <p className="text-xs text-pretty text-ink-3">
          {t(
            'Pause affects future runs. Stop current run ends only active work. Delete removes the schedule and stops active work; the Agent and saved output remain.',
          )}
        </p>
      </FocusKeeper>
      {removing && (
        <Confirm
          title={t('Delete schedule?')}
          act={t('Delete schedule')}
          acting={t('Deleting…')}
          cancel={t('Keep schedule')}
          onConfirm={() => desk.remove(removing.id)}
          onClose={() => setRemoving(undefined)}
        >
          {t('Remove “')}
          {removing.name}
          {t(
            '”? Active work will stop. The Agent and saved output will be kept; this schedule and its history view will be removed.',
          )}
        </Confirm>
      )}
    </Dialog>
  );
}
