import type { ScheduleFile } from './schedule-file.js';
import type { ScheduledWork } from './scheduled-work.js';
import { isWaiting, type Run, type State, withRuns } from './state.js';

type Ending = Pick<Run, 'status' | 'stage'> & Partial<Pick<Run, 'failure'>>;

/**
 * Ends runs on which nobody works. One task of the store does all of it, so that nobody sees an end without its files; and
 * it is saved first, or a state that cannot be saved would have them published again and again.
 */
export async function endRuns(
  { file, work }: { readonly file: ScheduleFile; readonly work: ScheduledWork },
  runs: readonly Run[],
  ending: (run: Run) => Ending,
): Promise<void> {
  if (runs.length === 0) return;
  const endedAt = new Date().toISOString();
  const ended = runs.map((run): Run => ({ ...run, ...ending(run), endedAt }));
  await file.revise((state) => withRuns(state, ended));
  for (const run of ended) await publishRun(file, work, run);
}

export async function publishRun(file: ScheduleFile, work: ScheduledWork, run: Run): Promise<void> {
  const published = await work.published(file.workspace, run);
  if (published.publication !== run.publication) await file.revise((state) => withRuns(state, [published]));
}

/** The end of a run that an earlier process has begun: nobody can work on it any more. */
export const interrupted = ({ stage }: Run): Ending => ({
  status: 'failed',
  stage: stage === 'waiting' ? 'skipped' : 'interrupted',
  failure: 'Application stopped before completion; no automatic replay.',
});

export const skipped: Ending = { status: 'cancelled', stage: 'skipped' };
export const outdated: Ending = { ...skipped, failure: 'Pending task changed or was cancelled.' };

/** Runs that still wait, although their schedule is gone, rests or has been edited. */
export const outdatedRuns = ({ runs, schedules }: State): Run[] =>
  runs.filter(isWaiting).filter(({ scheduleId, scheduledRevision }) => {
    const schedule = schedules.find(({ id }) => id === scheduleId);
    const goesOn = schedule?.state === 'enabled' || schedule?.state === 'completed';
    return !goesOn || schedule.revision !== scheduledRevision;
  });
