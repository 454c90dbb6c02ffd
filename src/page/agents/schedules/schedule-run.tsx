import { ChartColumn, FileText, ListTree } from 'lucide-react';
import type { ScheduleSummarySchema } from '../../../contracts/schedules/schedule.js';
import type { ScheduleRunSummarySchema } from '../../../contracts/schedules/schedule-run.js';
import { Button } from '../../shared/kit/button.js';
import { TextView } from '../../shared/kit/text-view.js';
import { t } from '../../shared/language/translate.js';
import { useScreenNavigation } from '../../shared/screen-navigation.js';
import { dateIn, reasonOf } from './schedule-texts.js';

interface Props {
  run: ScheduleRunSummarySchema;
  schedule: Pick<ScheduleSummarySchema, 'agentId' | 'timeZone'>;
  busy: string | undefined;
  /** The whole record of the run, when that is shown. */
  details: string | undefined;
  onDetails: () => void;
}

export function ScheduleRun({ run, schedule, busy, details, onDetails }: Props) {
  const navigation = useScreenNavigation();
  const { agentId, timeZone } = schedule;
  const { status, stage, startedAt, endedAt, failure, publication, outputPath, executionId } = run;
  const report = outputPath.replace(/result\.json$/, 'result.md');
  return (
    <article className="grid gap-1 border-t border-line pt-3">
      <p className="font-medium tabular-nums">
        {t(status)} · {dateIn(timeZone, startedAt)}
      </p>
      <p className="text-ink-2 tabular-nums">
        {stage}
        {endedAt ? t(' · Finished {v0}', { v0: dateIn(timeZone, endedAt) }) : ' · In progress'}
      </p>
      {failure && <p className="text-pretty wrap-anywhere text-bad-ink">{reasonOf(failure)}</p>}
      {publication !== 'saved' && (
        <p className="text-xs text-ink-3">
          {t('Result file:')} {publication}
          {t('. Run details retain the execution record.')}
        </p>
      )}
      <div className="-ml-2 flex flex-wrap gap-1">
        {publication === 'saved' && navigation?.canOpen('preview') && (
          <Button icon={FileText} onClick={() => navigation.open('preview', { path: report })}>
            {t('Output')}
          </Button>
        )}
        {executionId && navigation?.canOpen('analysis') && (
          <Button icon={ChartColumn} onClick={() => navigation.open('analysis', { agentId, executionId })}>
            {t('Analyse')}
          </Button>
        )}
        <Button icon={ListTree} busy={busy} onClick={onDetails}>
          {t('Run details')}
        </Button>
      </div>
      {details !== undefined && <TextView label={t('Run details')}>{details}</TextView>}
    </article>
  );
}
