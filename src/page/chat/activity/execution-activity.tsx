import { Square } from 'lucide-react';
import { Button } from '../../shared/kit/button.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { Spinner } from '../../shared/kit/spinner.js';
import { t } from '../../shared/language/translate.js';
import { useNow } from '../../shared/use-now.js';
import { isRunning } from '../conversation.js';
import type { ChatState } from '../store/chat-state.js';
import { ActivityRow } from './activity-row.js';
import { ActivityTransition } from './activity-transition.js';
import { activityDescriptor, activityLabel, currentStep, elapsedTime, silenceOf } from './describe-activity.js';

interface Props {
  state: ChatState;
  onStop: () => void;
}

/** What a turn does now and has done, or how it ended. */
export function ExecutionActivity({ state, onStop }: Props) {
  const now = useNow(isRunning(state), state.startedAt);
  return (
    <section aria-label={t('Execution activity')} className="grid gap-3">
      {isRunning(state) ? <Live state={state} now={now} onStop={onStop} /> : <Ended state={state} now={now} />}
    </section>
  );
}

function Live({ state, now, onStop }: Props & { now: number }) {
  const { status, startedAt, activity } = state;
  const isStopping = status === 'stopping';
  const { label, ...step } = currentStep(state);
  const silence = silenceOf(state, now);
  return (
    <>
      <header className="flex items-center gap-2">
        <div className="mr-auto">
          <p className="flex items-center gap-1.5 font-medium">
            {isStopping ? t('Stopping…') : t('Agent is running')}
            {step.status !== 'running' && <Spinner />}
          </p>
          <p className="text-xs text-ink-3 tabular-nums">
            {t('Elapsed')} <Elapsed ms={now - (startedAt ?? now)} />
          </p>
        </div>
        <Button look="line" icon={Square} busy={isStopping} onClick={onStop}>
          {isStopping ? t('Stopping…') : t('Stop')}
        </Button>
      </header>
      <div role="status" aria-atomic>
        <ActivityTransition identity={[startedAt, step.id, label, step.category, step.status].join(':')}>
          <ActivityRow {...step} label={activityLabel(label)} />
        </ActivityTransition>
      </div>
      {silence !== undefined && (
        <p className="text-xs text-pretty text-ink-3 tabular-nums">
          {t('No new activity for')} {elapsedTime(silence)}
          {t('. You can keep waiting or stop this run.')}
        </p>
      )}
      {activity.length > 0 && (
        <Disclosure title={t('Recent activity')}>
          <History state={state} />
        </Disclosure>
      )}
    </>
  );
}

function Ended({ state, now }: { state: ChatState; now: number }) {
  const { status, startedAt, finishedAt } = state;
  const outcome = status === 'failed' ? t('Failed') : status === 'stopped' ? t('Stopped') : t('Completed');
  return (
    <>
      <p className="text-ink-3 tabular-nums">
        {outcome} · <Elapsed ms={(finishedAt ?? now) - (startedAt ?? now)} />
      </p>
      <History state={state} />
    </>
  );
}

const Elapsed = ({ ms }: { ms: number }) => (
  <span role="timer" aria-label={t('Elapsed time')}>
    {elapsedTime(ms)}
  </span>
);

const History = ({ state: { activity, startedAt } }: { state: ChatState }) => (
  <ol className="grid gap-1.5">
    {activity.map((entry, index) => {
      const { category, status } = activityDescriptor(entry.label, entry.activity);
      return (
        <li key={index} className="flex items-center gap-2">
          <span className="w-9 shrink-0 text-right text-xs text-ink-3 tabular-nums">
            {elapsedTime(startedAt === null ? 0 : entry.at - startedAt)}
          </span>
          <ActivityRow category={category} status={status} label={activityLabel(entry.label)} compact />
        </li>
      );
    })}
  </ol>
);
