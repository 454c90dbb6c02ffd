import { Check, Eye, EyeOff, FlaskConical, History, Undo2 } from 'lucide-react';
import { Badge } from '../../shared/kit/badge.js';
import { Button } from '../../shared/kit/button.js';
import { classes } from '../../shared/kit/classes.js';
import { t } from '../../shared/language/translate.js';
import { localTime } from '../../shared/local-time.js';
import { useStore } from '../../shared/store.js';
import { ImprovementDetails } from './improvement-details.js';
import type { Improvement, ImprovementHistory } from './improvement-history.js';
import type { Restoration } from './restore-question.js';
import { TrialRun } from './trial-run.js';
import type { TrialStatuses } from './trial-statuses.js';
import { formatChangedTarget, formatImprovementSummary } from './wording.js';

interface Props {
  entry: Improvement;
  isOnly: boolean;
  /** The agent is still the one of which the entry tells. */
  isCurrent: boolean;
  history: ImprovementHistory;
  trials: TrialStatuses;
  /** What cannot be done here is not offered. */
  onApply?: () => void;
  onRestore?: (restoration: Restoration) => void;
  onTry?: () => void;
  onTrialResult?: (executionId: string) => void;
}

/** One suggested change, and what became of it. */
export function ImprovementCard(props: Props) {
  const { entry, history, trials, onTrialResult } = props;
  const { id, active, status, createdAt, changedFields, changedResources, trialExecutionIds } = entry;
  const details = useStore(history, (state) => (state.expanded.has(id) ? state.details.get(id) : undefined));
  const summary = formatImprovementSummary(entry.summary, changedFields, changedResources);
  const changed = [...changedFields, ...changedResources];
  return (
    <section
      aria-label={t('Improvement: {v0}', { v0: summary })}
      className={classes('grid gap-2 rounded-lg border px-4 py-3', active ? 'border-accent-ink' : 'border-line')}
    >
      <header className="flex flex-wrap items-center gap-x-2 gap-y-1">
        <Standing entry={entry} />
        <p className="text-xs text-ink-3">
          {statusTexts[status]()} · <time dateTime={createdAt}>{localTime(createdAt)}</time>
        </p>
      </header>
      <p className="text-pretty wrap-anywhere whitespace-pre-line">{summary}</p>
      {changed.length > 0 && (
        <div className="flex flex-wrap items-center gap-1 text-xs text-ink-2">
          {t('Modified items:')}
          {changed.map((target) => (
            <span key={target} className="rounded-sm bg-fill px-1.5 py-0.5 wrap-anywhere">
              {formatChangedTarget(target)}
            </span>
          ))}
        </div>
      )}
      <Buttons {...props} />
      {details && <ImprovementDetails details={details} summary={summary} />}
      {trialExecutionIds.map((executionId) => (
        <TrialRun
          key={executionId}
          trials={trials}
          executionId={executionId}
          {...(onTrialResult && { onResult: () => onTrialResult(executionId) })}
        />
      ))}
    </section>
  );
}

function Buttons({ entry, isOnly, isCurrent, history, onApply, onRestore, onTry }: Props) {
  const { id, active, status, appliedCommit, beforeCommit } = entry;
  const busy = useStore(history, (state) => state.busy);
  const isExpanded = useStore(history, (state) => state.expanded.has(id));
  const changes = { look: 'line', busy: busy || !isCurrent } as const;
  return (
    <div className="-ml-2 flex flex-wrap items-center gap-1">
      <Button icon={isExpanded ? EyeOff : Eye} busy={busy} onClick={() => void history.toggle(id)}>
        {isExpanded ? t('Hide changes') : t('Review changes')}
      </Button>
      {status === 'prepared' && onApply && (
        <Button icon={Check} {...changes} onClick={onApply}>
          {t('Apply changes')}
        </Button>
      )}
      {active && onTry && (
        <Button icon={FlaskConical} look="line" busy={busy} onClick={onTry}>
          {t('Try updated Agent')}
        </Button>
      )}
      {active && onRestore && (
        <Button icon={Undo2} {...changes} onClick={() => onRestore({ entry, action: 'rollback' })}>
          {t('Restore previous version')}
        </Button>
      )}
      {!active && appliedCommit && onRestore && (
        <Button
          icon={History}
          {...changes}
          onClick={() => onRestore({ entry, action: 'restore-version', commit: appliedCommit })}
        >
          {t('Restore this version')}
        </Button>
      )}
      {beforeCommit && !(active && isOnly) && onRestore && (
        <Button
          icon={History}
          {...changes}
          onClick={() => onRestore({ entry, action: 'restore-initial', commit: beforeCommit })}
        >
          {t('Restore initial version')}
        </Button>
      )}
    </div>
  );
}

function Standing({ entry: { status, active } }: Pick<Props, 'entry'>) {
  if (active) {
    return (
      <Badge tone="info">
        <span aria-hidden>●</span> {t('Currently active')}
      </Badge>
    );
  }
  return <Badge>{status === 'prepared' ? t('Suggestion — not active') : t('Historical version')}</Badge>;
}

const statusTexts = {
  prepared: () => t('Suggested — not applied'),
  applied: () => t('Saved — result verification needed'),
  'rolled-back': () => t('Restored previous version'),
  superseded: () => t('Replaced by a newer version'),
} as const;
