import { randomUUID } from 'node:crypto';
import type { ScheduleSchema } from '../contracts/schedules/schedule.js';
import { nextOccurrence } from '../contracts/schedules/time-rules.js';
import { isWaiting, noted, type Run, type State, withRuns, withSchedules } from './state.js';

export interface Claim {
  readonly schedule: ScheduleSchema;
  readonly run: Run;
}

export interface Circumstances {
  /** Whether the schedule has a run already, or is about to go. */
  readonly isTaken: (scheduleId: string) => boolean;
  readonly canSchedule: (agentId: string) => Promise<boolean>;
  readonly isAgentBusy: (agentId: string) => boolean;
}

/** Gives what is due to the agents that are free, and lets the rest wait. Without anything to do the state stays the same. */
export async function claimDueRuns(
  saved: State,
  { isTaken, canSchedule, isAgentBusy }: Circumstances,
): Promise<{ state: State; claims: readonly Claim[] }> {
  const now = Date.now();
  const state = rewound(saved, now);
  const waiting = new Map(state.runs.filter(isWaiting).map((run) => [run.scheduleId, run]));
  const isDue = ({ state, nextRunAt }: ScheduleSchema) =>
    state === 'enabled' && nextRunAt !== null && Date.parse(nextRunAt) <= now;
  const dueSince = ({ id, nextRunAt }: ScheduleSchema) => Date.parse(waiting.get(id)?.scheduledFor ?? nextRunAt ?? '');
  const candidates = state.schedules
    .filter((schedule) => !isTaken(schedule.id) && (waiting.has(schedule.id) || isDue(schedule)))
    .sort((left, right) => dueSince(left) - dueSince(right));

  const engaged = new Set<string>();
  const changed: Claim[] = [];
  for (const schedule of candidates) {
    const { agentId } = schedule;
    // An agent that cannot be asked for must not hold up the others. Its schedule stays due.
    if (!(await canSchedule(agentId).catch(() => false))) continue;
    const pending = waiting.get(schedule.id);
    const isFree = !engaged.has(agentId) && !isAgentBusy(agentId);
    if (pending && !isFree && !isDue(schedule)) continue;
    const met = pending && isDue(schedule) ? noted(pending, 'coalesced') : pending;
    const run = met ?? newRun(schedule, now);
    changed.push({
      schedule: isDue(schedule) ? movedOn(schedule, now) : schedule,
      run: isFree ? { ...run, stage: 'claimed', startedAt: isoTime(now) } : { ...run, stage: 'waiting' },
    });
    if (isFree) engaged.add(agentId);
  }
  if (changed.length === 0) return { state, claims: [] };

  const runs = changed.map(({ run }) => run);
  const begun = runs.filter(({ scheduleId }) => !waiting.has(scheduleId));
  const schedules = changed.map(({ schedule }) => schedule);
  const known = withSchedules(withRuns(state, runs), schedules);
  return {
    state: { ...known, runs: [...known.runs, ...begun] },
    claims: changed.filter(({ run }) => run.stage === 'claimed'),
  };
}

/** Before that instant nothing has to be done as long as the state stays the same. */
export function nextDue({ schedules, runs }: State): number {
  if (runs.some(isWaiting)) return 0;
  const enabled = schedules.filter(({ state }) => state === 'enabled');
  return Math.min(...enabled.map(({ nextRunAt }) => (nextRunAt === null ? Infinity : Date.parse(nextRunAt))));
}

/** When the clock has been set back, schedules would rest until the time that it showed before. */
function rewound(state: State, now: number): State {
  const late = state.schedules.filter((schedule) => schedule.state === 'enabled' && skipsTwo(schedule, now));
  if (late.length === 0) return state;
  return withSchedules(
    state,
    late.map((schedule) => ({ ...schedule, nextRunAt: nextOccurrence(schedule, now) })),
  );
}

/** Whether two occurrences would be left out. One may have run already: clocks are also set back by less than a second. */
function skipsTwo(schedule: ScheduleSchema, now: number): boolean {
  const first = nextOccurrence(schedule, now);
  const second = first && nextOccurrence(schedule, Date.parse(first));
  return Boolean(second && schedule.nextRunAt && Date.parse(second) < Date.parse(schedule.nextRunAt));
}

const isoTime = (instant: number): string => new Date(instant).toISOString();

function newRun({ id: scheduleId, agentId, nextRunAt, revision, outputFolder }: ScheduleSchema, now: number): Run {
  const id = randomUUID();
  return {
    id,
    scheduleId,
    agentId,
    scheduledFor: nextRunAt ?? isoTime(now),
    scheduledRevision: revision,
    startedAt: isoTime(now),
    endedAt: null,
    status: 'running',
    stage: 'claimed',
    executionId: null,
    collectionId: null,
    analysisRunId: null,
    failure: null,
    outputPath: `${outputFolder}/${scheduleId}/${id}/result.json`,
    publication: 'pending',
    progress: [],
  };
}

/** All occurrences so far are served by the one run. */
function movedOn(schedule: ScheduleSchema, now: number): ScheduleSchema {
  const nextRunAt = nextOccurrence(schedule, now);
  return { ...schedule, nextRunAt, state: nextRunAt === null ? 'completed' : schedule.state };
}
