import { useEffect, useState } from 'react';
import type { ScheduleSummarySchema } from '../../../contracts/schedules/schedule.js';
import type { Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Notice } from '../../shared/kit/notice.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { act } from '../../shared/use-act.js';
import { useReading } from '../../shared/use-reading.js';
import { readRun, readRuns } from './read-runs.js';
import type { ScheduleDesk } from './schedule-desk.js';
import { ScheduleRun } from './schedule-run.js';

interface Props {
  api: Bridge;
  schedule: ScheduleSummarySchema;
  desk: ScheduleDesk;
}

const EVERY_MS = 3_000;

/** What became of a schedule so far, the newest run first. */
export function RunHistory({ api, schedule, desk }: Props) {
  const { id, name } = schedule;
  const busy = useStore(desk, (state) => state.busy);
  const round = useStore(desk, (state) => state.round);
  const [pages, setPages] = useState(1);
  const [details, setDetails] = useState<{ runId: string; text: string }>();
  const { data, error, refresh } = useReading(id, (signal) => readRuns(api, id, pages, signal), EVERY_MS);
  useEffect(() => {
    if (round + pages > 1) void refresh(); // else the first read is under way
  }, [refresh, round, pages]);

  const show = (runId: string) =>
    act(desk, 'reading', async () => setDetails({ runId, text: await readRun(api, id, runId) }));
  return (
    <section aria-label={t('Schedule results')} className="grid gap-3 border-t border-line pt-3">
      <header className="flex flex-wrap items-center justify-between gap-2">
        <h4 className="font-semibold wrap-anywhere">
          {t('Run history ·')} {name}
        </h4>
        <Button onClick={() => desk.set({ history: undefined })}>{t('Close history')}</Button>
      </header>
      {error && (
        <Notice tone="bad">
          {t('Live updates unavailable: ')}
          {error}
        </Notice>
      )}
      {data?.runs.length === 0 && <p className="text-ink-2">{t('No runs yet.')}</p>}
      {data?.runs.map((run) => (
        <ScheduleRun
          key={run.id}
          run={run}
          schedule={schedule}
          busy={busy}
          details={details?.runId === run.id ? details.text : undefined}
          onDetails={() => void show(run.id)}
        />
      ))}
      {data?.hasMore && (
        <Button look="line" busy={busy} onClick={() => setPages(pages + 1)} className="justify-self-start">
          {t('Load older runs')}
        </Button>
      )}
    </section>
  );
}
