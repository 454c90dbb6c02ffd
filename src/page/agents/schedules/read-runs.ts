import type { ScheduleRunSummarySchema } from '../../../contracts/schedules/schedule-run.js';
import type { Bridge } from '../../shared/bridge.js';
import { pagesOf } from '../../shared/read-pages.js';

export interface Runs {
  runs: ScheduleRunSummarySchema[];
  hasMore: boolean;
}

/** The newest runs of a schedule, so many pages of them. A new one pushes others onto the next page, where they repeat. */
export async function readRuns(api: Bridge, scheduleId: string, pages: number, signal: AbortSignal): Promise<Runs> {
  const runs = new Map<string, ScheduleRunSummarySchema>();
  let read = 0;
  for await (const page of pagesOf(api, 'schedules.runs', { scheduleId }, { signal })) {
    for (const run of page.runs) runs.set(run.id, run);
    if (++read === pages) return { runs: [...runs.values()], hasMore: page.nextOffset !== null };
  }
  return { runs: [...runs.values()], hasMore: false };
}

/** All that is recorded of one run, as JSON text to be read. */
export async function readRun(api: Bridge, scheduleId: string, runId: string): Promise<string> {
  const pages = pagesOf(
    api,
    'schedules.run.inspect',
    { scheduleId, runId },
    { guard: ({ sha256 }) => ({ expectedHash: sha256 }), incomplete: 'Incomplete run details.' },
  );
  let text = '';
  for await (const { content } of pages) text += content;
  return JSON.stringify(JSON.parse(text), null, 2);
}
