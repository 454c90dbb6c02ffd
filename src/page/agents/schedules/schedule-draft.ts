import { ScheduleConfig, type ScheduleSchema } from '../../../contracts/schedules/schedule.js';
import { localDateTime, nextOccurrence, wallTimeInstant } from '../../../contracts/schedules/time-rules.js';
import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import { t } from '../../shared/language/translate.js';
import { dateIn } from './schedule-texts.js';

/** A schedule while it is being edited. */
export interface ScheduleDraft {
  config: ScheduleConfig;
  /** The first run as the user sees it, in the time zone of the schedule: `2026-05-14T08:30`. */
  wall: string;
  /** Of the schedule that is edited; a new one has none. */
  revision?: number;
}

const HOUR_MS = 3_600_000;
const DAY_MINUTES = 1_440;
const MAX_TASK = 500;
/** Stands for a task that is still to be written. No schedule is saved with it. */
const NO_TASK = 'Describe the task to run';

export const taskOf = ({ config }: ScheduleDraft): string => (config.prompt === NO_TASK ? '' : config.prompt);

/** Every day, first in an hour. Its id stays, so that a repeated save makes no second schedule. */
export function newDraft({ id, name, defaultTask }: AgentDirectoryRow): ScheduleDraft {
  const { timeZone } = new Intl.DateTimeFormat().resolvedOptions();
  const wall = localDateTime(Date.now() + HOUR_MS, timeZone);
  const fits = defaultTask.trim() !== '' && defaultTask.length <= MAX_TASK;
  const config = ScheduleConfig.parse({
    id: crypto.randomUUID(),
    agentId: id,
    name: `${name} task`.slice(0, 80).replace(/[\ud800-\udbff]$/, ''), // no half of a character
    prompt: fits ? defaultTask : NO_TASK,
    firstRunAt: wallTimeInstant(wall, timeZone),
    recurrence: 'daily',
    timeZone,
    intervalMinutes: DAY_MINUTES,
    outputFolder: `agents/${id}/scheduled`,
    collectionMode: 'instructions',
  });
  return { config, wall };
}

/** The same schedule for another agent. What stands in it as it was proposed gives way to the new proposal. */
export function handOver(draft: ScheduleDraft, before: AgentDirectoryRow | undefined, next: AgentDirectoryRow) {
  const { config } = draft;
  const [old, proposed] = [before && newDraft(before).config, newDraft(next).config];
  const changed = { ...config, agentId: next.id };
  for (const field of ['name', 'prompt', 'outputFolder'] as const) {
    if (!config[field].trim() || config[field] === old?.[field]) changed[field] = proposed[field];
  }
  return { ...draft, config: changed };
}

export const isTaskTooLong = ({ defaultTask }: AgentDirectoryRow): boolean => defaultTask.length > MAX_TASK;

export function draftOf({ state: _, nextRunAt: __, revision, ...config }: ScheduleSchema): ScheduleDraft {
  return { config, wall: localDateTime(Date.parse(config.firstRunAt), config.timeZone), revision };
}

/** When the task would run next, or what stands in its way. */
export function timing({ config, wall }: ScheduleDraft, now: number): string {
  try {
    const firstRunAt = wallTimeInstant(wall, config.timeZone);
    if (!firstRunAt) return t('Choose a valid local date and time.');
    const next = nextOccurrence({ ...config, firstRunAt }, now);
    if (!next) return t('This one-time date has passed. Choose a future date to run again.');
    return t('Next run: {date} ({zone})', { date: dateIn(config.timeZone, next), zone: config.timeZone });
  } catch {
    return t('Choose a valid date and IANA time zone.');
  }
}

/** The schedule as it can be sent. Throws what the user has to change first. */
export function finishedConfig(draft: ScheduleDraft, now: number): ScheduleConfig {
  const { config, wall, revision } = draft;
  const { firstRunAt: stored, timeZone } = config;
  const isUntouched = wall === localDateTime(Date.parse(stored), timeZone);
  const firstRunAt = isUntouched ? stored : wallTimeInstant(wall, timeZone);
  if (!firstRunAt) throw new Error(t('This local time does not exist. Choose a valid date and time.'));
  if (revision === undefined && Date.parse(firstRunAt) <= now) throw new Error(t('Choose a future first run.'));
  const checked = ScheduleConfig.safeParse({ ...config, firstRunAt, intervalMinutes: minutesOf(config) });
  if (!checked.success) throw new Error(checked.error.issues[0]?.message);
  if (checked.data.prompt === NO_TASK) throw new Error(t('Describe the task this Agent should run.'));
  return checked.data;
}

/** What stands in a field that is not shown must not keep the user from saving. */
function minutesOf({ recurrence, intervalMinutes }: ScheduleConfig): number {
  const isHidden = recurrence !== 'interval';
  return isHidden && !ScheduleConfig.shape.intervalMinutes.safeParse(intervalMinutes).success
    ? DAY_MINUTES
    : intervalMinutes;
}
