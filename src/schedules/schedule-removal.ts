import { posix } from 'node:path';
import type { ScheduleSchema } from '../contracts/schedules/schedule.js';
import { beingDeleted } from './refusals.js';
import { endRuns, outdated, outdatedRuns } from './run-endings.js';
import type { ScheduleFile } from './schedule-file.js';
import { keyOf } from './schedule-store.js';
import type { ServiceParts } from './service-parts.js';
import type { Run, State } from './state.js';

type Choice = (schedule: ScheduleSchema) => boolean;

/** The runs of the schedule stay readable. One that is not there counts as deleted. */
export async function deleteSchedule(parts: ServiceParts, scheduleId: string): Promise<void> {
  const { store, work, deleting } = parts;
  const workspace = store.workspace();
  const key = keyOf(workspace, scheduleId);
  if (deleting.has(key)) throw beingDeleted();
  deleting.add(key);
  const isChosen: Choice = ({ id }) => id === scheduleId;
  try {
    await stopSchedules(parts, workspace, isChosen);
    await store.access(async (file) => {
      const state = await file.revise((state) => withoutSchedules(state, isChosen));
      await endRuns({ file, work }, outdatedRuns(state), () => outdated); // a new schedule of this id would go on with them
    }, workspace);
  } finally {
    deleting.delete(key);
  }
}

/** Takes the runs of the schedules along. Before that, `putAside` gets the folders in which they have published. */
export async function deleteAgentSchedules(
  parts: ServiceParts,
  agentId: string,
  putAside: (folders: readonly string[]) => Promise<unknown>,
): Promise<void> {
  const workspace = parts.store.workspace();
  const isOwn = (item: { readonly agentId: string }) => item.agentId === agentId;
  await stopSchedules(parts, workspace, isOwn);
  await parts.store.access(async (file) => {
    await putAside(await publishedFolders(file, agentId));
    await file.archive.remove(agentId);
    await file.revise((state) => {
      if (!state.runs.some(isOwn)) return withoutSchedules(state, isOwn);
      return { ...withoutSchedules(state, isOwn), runs: state.runs.filter((run) => !isOwn(run)) };
    });
  }, workspace);
}

/** Saves first that the schedules have ended, so that nothing begins again, whatever happens to the deletion. */
async function stopSchedules({ store, active }: ServiceParts, workspace: string, isChosen: Choice): Promise<void> {
  const cancel = (schedule: ScheduleSchema) =>
    isChosen(schedule) ? { ...schedule, state: 'cancelled' as const } : schedule;
  const { schedules } = await store.access(
    (file) =>
      file.revise((state) =>
        state.schedules.some(isChosen) ? { ...state, schedules: state.schedules.map(cancel) } : state,
      ),
    workspace,
  );
  await Promise.all(schedules.filter(isChosen).map(({ id }) => active.stop(keyOf(workspace, id))));
}

const withoutSchedules = (state: State, isChosen: Choice): State =>
  state.schedules.some(isChosen)
    ? { ...state, schedules: state.schedules.filter((schedule) => !isChosen(schedule)) }
    : state;

async function publishedFolders(file: ScheduleFile, agentId: string): Promise<string[]> {
  const { schedules, runs } = await file.read();
  const folders = new Set<string>();
  for (const schedule of schedules) {
    if (schedule.agentId === agentId) folders.add(`${schedule.outputFolder}/${schedule.id}`);
  }
  const add = (run: Run) => run.outputPath && folders.add(posix.dirname(run.outputPath));
  for (const run of runs) if (run.agentId === agentId) add(run);
  for await (const run of file.archive.runsOf(agentId)) add(run);
  return [...folders];
}
