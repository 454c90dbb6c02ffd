import { Square } from 'lucide-react';
import { agentName } from '../../shared/avatar/agent-texts.js';
import { Button } from '../../shared/kit/button.js';
import { phrase, t } from '../../shared/language/translate.js';
import { handoffStatus } from '../handoff/handoff-status.js';
import type { HandoffRecord } from '../store/handoff-record.js';
import { activityLabel } from './describe-activity.js';

const outcomes = {
  running: phrase('Agent is running'),
  stopping: phrase('Stopping…'),
  succeeded: phrase('Completed'),
  cancelled: phrase('Stopped'),
  failed: phrase('Failed'),
} as const;

interface Props {
  handoff: HandoffRecord;
  onStop: () => void;
  onOpen: () => void;
}

export function DelegatedTask({ handoff, onStop, onOpen }: Props) {
  const { destination, result, error = result?.error } = handoff;
  const status = handoffStatus(handoff);
  const isActive = status === 'running' || status === 'stopping';
  return (
    <section aria-label={t('Delegated task')} className="grid gap-1 border-t border-line pt-3">
      <p className="font-medium">{agentName(destination)}</p>
      <p role="status">{t(outcomes[status])}</p>
      {isActive && result?.progress && <p className="text-xs text-ink-3">{activityLabel(result.progress)}</p>}
      {error && (
        <p role="alert" className="wrap-anywhere text-bad-ink">
          {error}
        </p>
      )}
      <div className="mt-1 flex gap-2">
        {isActive && (
          <Button look="line" icon={Square} busy={status === 'stopping'} onClick={onStop}>
            {t('Stop task')}
          </Button>
        )}
        <Button onClick={onOpen} className="first:-ml-2">
          {t('View conversation / reply')}
        </Button>
      </div>
    </section>
  );
}
