import type { ScheduleSchema } from '../contracts/schedules/schedule.js';
import type { ScheduleControlSchema } from '../contracts/schedules/schedules.js';
import { beingDeleted, refused } from './refusals.js';
import { endRuns, skipped } from './run-endings.js';
import { findSchedule, halted, resumed } from './schedule-changes.js';
import { keyOf } from './schedule-store.js';
import type { ServiceParts } from './service-parts.js';
import { isWaiting, withSchedules } from './state.js';

/** Resolves when the run that is to be stopped has ended. */
export async function controlSchedule(
  parts: ServiceParts,
  { scheduleId, action }: ScheduleControlSchema,
): Promise<ScheduleSchema> {
  const { store, work, active, deleting } = parts;
  const workspace = store.workspace();
  const key = keyOf(workspace, scheduleId);
  const controlled = await store.access(async (file) => {
    if (deleting.has(key)) throw beingDeleted();
    const state = await file.read();
    const schedule = findSchedule(state, scheduleId);
    if (action === 'stop') {
      const waiting = state.runs.filter((run) => run.scheduleId === scheduleId && isWaiting(run));
      await endRuns({ file, work }, waiting, () => skipped);
      return schedule;
    }
    if (action === 'resume') await work.requireSchedulable(schedule.agentId);
    const next = action === 'resume' ? resumed(schedule, Date.now()) : halted(schedule, action);
    await file.revise((current) => withSchedules(current, [next]));
    return next;
  }, workspace);
  // Not in that task: a run saves its end before it counts as ended.
  if (action === 'cancel' || action === 'stop') await active.stop(key);
  return controlled;
}

export function pauseAgent({ store, active }: ServiceParts, agentId: string): Promise<void> {
  return store.access(async (file) => {
    const own = (await file.read()).schedules.filter((schedule) => schedule.agentId === agentId);
    if (own.some(({ id }) => active.has(keyOf(file.workspace, id)))) {
      throw refused("Finish or stop the Agent's scheduled run before archiving.");
    }
    const enabled = own.filter(({ state }) => state === 'enabled');
    if (enabled.length === 0) return;
    await file.revise((state) =>
      withSchedules(
        state,
        enabled.map((schedule) => halted(schedule, 'pause')),
      ),
    );
  });
}
