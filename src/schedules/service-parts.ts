import type { ActiveRuns } from './active-runs.js';
import type { ScheduleStore } from './schedule-store.js';
import type { ScheduledWork } from './scheduled-work.js';

/** What the parts of the service share. */
export interface ServiceParts {
  readonly store: ScheduleStore;
  readonly work: ScheduledWork;
  readonly active: ActiveRuns;
  /** The keys of schedules that are about to go. */
  readonly deleting: Set<string>;
}
