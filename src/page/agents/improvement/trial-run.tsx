import { Activity } from 'lucide-react';
import { Button } from '../../shared/kit/button.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import type { TrialStatuses } from './trial-statuses.js';

interface Props {
  trials: TrialStatuses;
  executionId: string;
  onResult?: () => void;
}

/** How one trial of a change went. Whether its result is any good is for the user to see. */
export function TrialRun({ trials, executionId, onResult }: Props) {
  const status = useStore(trials, ({ statuses }) => statuses.get(executionId)) ?? 'checking';
  return (
    <div className="flex flex-wrap items-center gap-x-2 border-t border-line pt-2">
      <p>
        {t('Trial:')} {t(status)}
      </p>
      {onResult && (
        <Button icon={Activity} onClick={onResult}>
          {t('View trial result')}
        </Button>
      )}
      <p className="basis-full text-xs text-pretty text-ink-3">{advice(status)}</p>
    </div>
  );
}

function advice(status: string): string {
  if (status === 'succeeded') {
    return t('Trial finished. Check the actual result before treating the improvement as verified.');
  }
  if (status === 'failed') return t('Trial failed. Inspect the result before retrying or restoring.');
  return t('Trial status is separate from whether the result meets your requirements.');
}
