import {
  MAX_SCHEDULES,
  type ScheduleConfig,
  type ScheduleSchema,
  type ScheduleUpdateSchema,
} from '../contracts/schedules/schedule.js';
import type { ScheduleControlSchema } from '../contracts/schedules/schedules.js';
import { nextOccurrence } from '../contracts/schedules/time-rules.js';
import { canonicalJson } from '../kernel/json.js';
import { refused } from './refusals.js';
import { isRunning, type State } from './state.js';

export function findSchedule({ schedules }: State, id: string): ScheduleSchema {
  const schedule = schedules.find((candidate) => candidate.id === id);
  if (!schedule) throw refused('Schedule not found.');
  return schedule;
}

export function refuseTwoSources({ syslogPath, liveSyslog }: Omit<ScheduleConfig, 'id'>): void {
  if (syslogPath && liveSyslog) throw refused('Choose a workspace file or live syslog collection, not both.');
}

export function refuseCollection(config: Omit<ScheduleConfig, 'id'>): void {
  const { collectionMode, collectDevices, syslogPath, liveSyslog } = config;
  if (collectionMode === 'legacy' || !(collectDevices || syslogPath || liveSyslog)) return;
  throw refused(
    'Describe collection in the Agent task and instructions; automatic collection fields are only for legacy schedules.',
  );
}

/** A repeated request changes nothing, also when the schedule has moved on since the first. */
export function withCreated(state: State, config: ScheduleConfig): State {
  const known = state.schedules.find(({ id }) => id === config.id);
  if (known) {
    const { state: _state, nextRunAt: _nextRunAt, revision: _revision, ...settings } = known;
    if (canonicalJson(settings) === canonicalJson(config)) return state;
    throw refused('Schedule ID already exists with different settings.');
  }
  // One that comes again and again never makes room: whoever creates it anew has deleted it.
  if (config.recurrence === 'once' && state.runs.some(({ scheduleId }) => scheduleId === config.id)) {
    throw refused('This schedule has run and is gone. To run its task again, plan a new one with an ID of its own.');
  }
  const created = { ...config, state: 'enabled', revision: 1, nextRunAt: config.firstRunAt } as const;
  return { ...state, schedules: [...withRoom(state), created] };
}

/** The one-time task that was done first makes room for a new one. As with all that are deleted, its runs stay readable. */
function withRoom({ schedules, runs }: State): readonly ScheduleSchema[] {
  if (schedules.length < MAX_SCHEDULES) return schedules;
  const active = new Set(runs.filter(isRunning).map(({ scheduleId }) => scheduleId));
  const [oldest] = schedules
    .filter(({ id, state, recurrence }) => state === 'completed' && recurrence === 'once' && !active.has(id))
    .sort((one, other) => Date.parse(one.firstRunAt) - Date.parse(other.firstRunAt));
  if (!oldest) throw refused('Schedule limit reached. Delete one that is no longer needed.');
  return schedules.filter((schedule) => schedule !== oldest);
}

const timing = ['firstRunAt', 'recurrence', 'timeZone', 'intervalMinutes'] as const;

/** All settings are replaced. Only another timing sets the next run anew and revives a completed schedule. */
export function updated(schedule: ScheduleSchema, request: ScheduleUpdateSchema, now: number): ScheduleSchema {
  const { scheduleId: id, expectedRevision: _, ...config } = request;
  const { state, nextRunAt, revision } = schedule;
  const next = { ...config, id, state, nextRunAt, revision: revision + 1 };
  if (timing.every((field) => config[field] === schedule[field])) return next;
  next.nextRunAt = nextOccurrence(config, now);
  if (next.nextRunAt === null) throw refused('Choose a future date for a one-time schedule.');
  return { ...next, state: state === 'completed' ? 'enabled' : state };
}

/** The times of a resumed schedule stay those of its first run. */
export function resumed(schedule: ScheduleSchema, now: number): ScheduleSchema {
  const nextRunAt = nextOccurrence(schedule, now);
  if (nextRunAt === null) {
    throw refused('This one-time schedule has no future occurrence. Edit its date first.');
  }
  return { ...schedule, nextRunAt, state: 'enabled', revision: schedule.revision + 1 };
}

export const halted = (
  schedule: ScheduleSchema,
  action: Exclude<ScheduleControlSchema['action'], 'resume' | 'stop'>,
): ScheduleSchema => ({
  ...schedule,
  state: action === 'pause' ? 'paused' : 'cancelled',
  revision: schedule.revision + 1,
});
