import { ChevronDown, TriangleAlert, X } from 'lucide-react';
import { use, useEffect, useRef, useState } from 'react';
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

/** A button that tells what the agent is doing, and opens the details. They open by themselves when something fails. */
export function ExecutionPanel() {
  const { target } = useConversation();
  const label = useChat((state) => panelLabel(state, currentHandoffs(state, target.id)));
  const isBusyElsewhere = useChat((state) => isDelegatedBusy(currentHandoffs(state, target.id)));
  const hasFailed = useChat(
    (state) =>
      state.status === 'failed' || state.error !== null || isDelegatedFailed(currentHandoffs(state, target.id)),
  );
  const status = useChat((state) => state.status);
  const startedAt = useChat((state) => state.startedAt);
  const error = useChat((state) => state.error);
  const [open, setOpen] = useState(false);
  const isShown = use(ActiveTab); // from behind another tab it would float above that
  const wasOpenedByUser = useRef(false);
  // Each of these is news, which decides anew.
  useEffect(() => {
    if (isBusyElsewhere) return;
    wasOpenedByUser.current = false;
    setOpen(hasFailed);
  }, [status, startedAt, error, isBusyElsewhere, hasFailed]);

  if (!label) return null;
  return (
    <Popover
      label={t('Execution activity')}
      size="panel"
      align="start" // beside the answer that it is about
      open={open && isShown}
      onOpenChange={(isOpen) => {
        wasOpenedByUser.current = isOpen;
        setOpen(isOpen);
      }}
      // Whoever writes a message goes on writing, whatever opens or closes meanwhile.
      onOpenAutoFocus={(event) => wasOpenedByUser.current || event.preventDefault()}
      onCloseAutoFocus={(event) => document.activeElement !== document.body && event.preventDefault()}
      trigger={
        <Button
          look="line"
          aria-label={`${t('Execution activity')}: ${t(label)}`}
          className={classes('mr-1.5 min-w-44 tabular-nums max-[720px]:min-w-24', hasFailed && 'text-bad-ink!')}
        >
          {hasFailed && <TriangleAlert aria-hidden className="size-4" strokeWidth={1.75} />}
          <TriggerText label={t(label)} />
          <ChevronDown aria-hidden className="size-4" strokeWidth={1.75} />
        </Button>
      }
    >
      <Details onClose={() => setOpen(false)} />
    </Popover>
  );
}

function TriggerText({ label }: { label: string }) {
  const { target } = useConversation();
  const isWorking = useChat(isRunning);
  const startedAt = useChat((state) => state.startedAt);
  const finishedAt = useChat((state) => state.finishedAt);
  const showsTime = useChat((state) => state.status !== 'resetting' && !currentHandoffs(state, target.id).length);
  const isBusyElsewhere = useChat((state) => isDelegatedBusy(currentHandoffs(state, target.id)));
  const now = useNow(isWorking, startedAt);
  return (
    <>
      {(isWorking || isBusyElsewhere) && (
        <span aria-hidden className="mr-0.75 ml-0.5 size-1.5 rounded-full bg-accent-ink ring-3 ring-accent-soft" />
      )}
      <span className={classes((showsTime || isBusyElsewhere) && 'max-[720px]:sr-only')}>{label}</span>
      {showsTime && startedAt !== null && (
        <span className="text-ink-3">{elapsedTime((isWorking ? now : (finishedAt ?? now)) - startedAt)}</span>
      )}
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
