import { CalendarClock, Check, ChevronDown, TriangleAlert, X } from 'lucide-react';
import { use, useState } from 'react';
import { Button } from '../../shared/kit/button.js';
import { classes } from '../../shared/kit/classes.js';
import { IconButton } from '../../shared/kit/icon-button.js';
import { Popover } from '../../shared/kit/popover.js';
import { t } from '../../shared/language/translate.js';
import { ActiveTab } from '../../shared/use-active.js';
import { useNow } from '../../shared/use-now.js';
import { isRunning, useChat, useConversation } from '../conversation.js';
import { ActivityRow } from './activity-row.js';
import { DelegatedTask } from './delegated-task.js';
import { elapsedTime } from './describe-activity.js';
import { ExecutionActivity } from './execution-activity.js';
import { currentHandoffs, isDelegatedBusy, isDelegatedFailed, panelLabel } from './panel-label.js';
import { useScheduledTask } from './use-scheduled-task.js';

/** A button that tells what the agent is doing, and opens the details. */
export function ExecutionPanel() {
  const { target } = useConversation();
  const label = useChat((state) => panelLabel(state, currentHandoffs(state, target.id)));
  const hasFailed = useChat(
    (state) =>
      state.status === 'failed' || state.error !== null || isDelegatedFailed(currentHandoffs(state, target.id)),
  );
  const [open, setOpen] = useState(false);
  const isShown = use(ActiveTab); // from behind another tab it would float above that

  const scheduled = useScheduledTask();

  if (scheduled) {
    return (
      <p role="status" title={scheduled} className="mr-1.5 flex items-center gap-2 px-2 font-medium whitespace-nowrap">
        <CalendarClock aria-hidden className="size-4 text-accent-ink" strokeWidth={1.75} />
        <span className="max-[720px]:sr-only">{t('At a scheduled task')}</span>
      </p>
    );
  }
  if (!label) return null;
  return (
    <Popover
      label={t('Execution activity')}
      size="panel"
      open={open && isShown}
      onOpenChange={setOpen}
      // Whoever writes a message goes on writing, whatever closes meanwhile.
      onCloseAutoFocus={(event) => document.activeElement !== document.body && event.preventDefault()}
      trigger={
        <Button
          look="line"
          aria-label={`${t('Execution activity')}: ${t(label)}`}
          className={classes('mr-1.5 min-w-44 tabular-nums max-[720px]:min-w-24', hasFailed && 'text-bad-ink!')}
        >
          {hasFailed && <TriangleAlert aria-hidden className="size-4" strokeWidth={1.75} />}
          {/* A time alone says nothing, and a narrow window has no room for the word. */}
          {label === 'Completed' && <Check aria-hidden className="size-4 min-[720px]:hidden" strokeWidth={1.75} />}
          <TriggerText label={t(label)} />
          <ChevronDown aria-hidden className="size-4" strokeWidth={1.75} />
        </Button>
      }
    >
      <Details onClose={() => setOpen(false)} />
    </Popover>
  );
}

const LiveDot = () => (
  <span aria-hidden className="mr-0.75 ml-0.5 size-1.5 rounded-full bg-accent-ink ring-3 ring-accent-soft" />
);

function TriggerText({ label }: { label: string }) {
  const { target } = useConversation();
  const isWorking = useChat(isRunning);
  const startedAt = useChat((state) => state.startedAt);
  const finishedAt = useChat((state) => state.finishedAt);
  const showsTime = useChat((state) => state.status !== 'resetting' && !currentHandoffs(state, target.id).length);
  const isBusyElsewhere = useChat((state) => isDelegatedBusy(currentHandoffs(state, target.id)));
  const now = useNow(isWorking, startedAt);
  const time = showsTime && startedAt !== null && (isWorking ? now : (finishedAt ?? now)) - startedAt;
  return (
    <>
      {(isWorking || isBusyElsewhere) && <LiveDot />}
      <span className={classes((time !== false || isBusyElsewhere) && 'max-[720px]:sr-only')}>{label}</span>
      {time !== false && <span className="text-ink-3">{elapsedTime(time)}</span>}
    </>
  );
}

function Details({ onClose }: { onClose: () => void }) {
  const { store, target, onOpenConversation } = useConversation();
  const state = useChat((chat) => chat);
  const { status, error, progress, finishedAt } = state;
  const handoffs = currentHandoffs(state, target.id);
  const isResetting = status === 'resetting';
  const showsActivity = isRunning(state) || (!handoffs.length && finishedAt && !isResetting);
  return (
    <div className="grid gap-3">
      <div className="flex items-center justify-between">
        <h2 className="font-semibold">{t('Execution activity')}</h2>
        <IconButton icon={X} label={t('Close')} onClick={onClose} />
      </div>
      {showsActivity && <ExecutionActivity state={state} onStop={() => store.stop(target.id)} />}
      {handoffs.map((handoff) => (
        <DelegatedTask
          key={handoff.id}
          handoff={handoff}
          onStop={() => store.stopHandoff(handoff.id)}
          onOpen={() => {
            onClose();
            onOpenConversation(handoff.destination.id);
          }}
        />
      ))}
      {isResetting && <p role="status">{t(progress)}</p>}
      {error && (
        <div role="alert">
          <ActivityRow category="action" status="failed" label={t('Could not complete the response')} detail={error} />
        </div>
      )}
      {status === 'stopped' && (
        <div role="status">
          <ActivityRow category="action" status="stopped" label={t('Stopped. Any partial response is incomplete.')} />
        </div>
      )}
    </div>
  );
}
