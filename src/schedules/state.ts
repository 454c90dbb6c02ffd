import { z } from 'zod';
import { UuidSchema } from '../contracts/identifiers.js';
import { CollectionSettingsSchema, MAX_SCHEDULES, ScheduleSchema } from '../contracts/schedules/schedule.js';
import type { ScheduleRunSchema } from '../contracts/schedules/schedule-run.js';
import { OriginSchema, PlannerSchema } from './planner.js';

/** A run with what only the scheduler reads of it. */
export type Run = ScheduleRunSchema & {
  /** The revision of the schedule that the run belongs to. */
  readonly scheduledRevision?: number;
};

/** The schedules of a workspace and their latest runs, in the order in which they came. Fields of others stay. */
export const StateSchema = z.looseObject({
  version: z.literal(1),
  schedules: z.array(ScheduleSchema).max(MAX_SCHEDULES),
  runs: z.array(z.custom<Run>((run) => typeof run === 'object' && run !== null)),
  /** Who has planned what, by the id of the schedule. Schedules from before this was kept are the user's. */
  planners: z.record(UuidSchema, PlannerSchema).optional(),
  origins: z.record(UuidSchema, OriginSchema).optional(),
  /** What existing schedules of the daily manager collect. */
  collection: z.unknown().optional(),
});
export type State = z.output<typeof StateSchema>;

export const collectionOf = ({ collection = {} }: State): CollectionSettingsSchema =>
  CollectionSettingsSchema.parse(collection);

/** Puts changed schedules in their old places. */
export const withSchedules = (state: State, changed: readonly ScheduleSchema[]): State => ({
  ...state,
  schedules: replaced(state.schedules, changed),
});

/** Puts changed runs in their old places. One that is gone meanwhile stays away. */
export const withRuns = (state: State, changed: readonly Run[]): State => ({
  ...state,
  runs: replaced(state.runs, changed),
});

function replaced<Item extends { readonly id: string }>(items: readonly Item[], changed: readonly Item[]): Item[] {
  const next = new Map(changed.map((item) => [item.id, item]));
  return items.map((item) => next.get(item.id) ?? item);
}

const MAX_PROGRESS = 100;

/** A run that waits for days meets many occurrences, and its record has to fit a reply. */
export const noted = (run: Run, stage: string): Run => ({
  ...run,
  progress: [...run.progress, { at: new Date().toISOString(), stage }].slice(-MAX_PROGRESS),
});

export const isRunning = ({ status }: Run): boolean => status === 'running';
export const isWaiting = (run: Run): boolean => isRunning(run) && run.stage === 'waiting';
