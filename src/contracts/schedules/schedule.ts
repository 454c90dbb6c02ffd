import { z } from 'zod';
import { AgentIdSchema } from '../agents/agent.js';
import { UuidSchema } from '../identifiers.js';
import { text, trimmedText } from '../text.js';
import { TimeZoneSchema } from './time-zone.js';

export const MAX_SCHEDULES = 8;

/** What a task collects beside its own text. New tasks say it in their text. */
const collection = {
  collectDevices: z.boolean().default(false),
  syslogPath: text(1, 200).optional(),
  liveSyslog: z.strictObject({ windowMinutes: z.int().min(1).max(1_440), timeZone: TimeZoneSchema }).optional(),
};

/** What all schedules of "daily-manager" collect whose `collectionMode` is "agent". */
export const CollectionSettingsSchema = z
  .strictObject(collection)
  .refine(({ syslogPath, liveSyslog }) => !syslogPath || !liveSyslog, 'Choose a file or live syslog, not both.');
export type CollectionSettingsSchema = z.output<typeof CollectionSettingsSchema>;

/** A task, its agent and its times, as the user sets them. */
export const ScheduleConfig = z.strictObject({
  /** Chosen by the caller, so that a repeated request makes no second schedule. */
  id: UuidSchema,
  agentId: AgentIdSchema,
  name: trimmedText(1, 80).default('Scheduled task'),
  prompt: trimmedText(1, 500),
  firstRunAt: z.iso.datetime({ offset: true }),
  recurrence: z.enum(['once', 'interval', 'daily', 'weekly']).default('interval'),
  timeZone: TimeZoneSchema.default('UTC'),
  intervalMinutes: z.int().min(1).max(525_600),
  /** A folder inside the output folder. */
  outputFolder: text(1, 120)
    .regex(/^[A-Za-z0-9_-]+(\/[A-Za-z0-9_-]+)*$/, 'Invalid output folder')
    .default('scheduled'),
  collectionMode: z.enum(['legacy', 'agent', 'instructions']).default('legacy'),
  ...collection,
});
export type ScheduleConfig = z.output<typeof ScheduleConfig>;

export const ScheduleSchema = ScheduleConfig.extend({
  state: z.enum(['enabled', 'paused', 'cancelled', 'completed']),
  /** At first the instant as the caller wrote it, perhaps with an offset; null when no occurrence is left. */
  nextRunAt: z.string().nullable(),
  revision: z.int().min(1).default(1),
});
export type ScheduleSchema = z.output<typeof ScheduleSchema>;

export const ScheduleUpdateSchema = ScheduleConfig.omit({ id: true }).extend({
  scheduleId: UuidSchema,
  expectedRevision: z.int().min(1),
});
export type ScheduleUpdateSchema = z.output<typeof ScheduleUpdateSchema>;

export const ScheduleSummarySchema = ScheduleSchema.pick({
  id: true,
  agentId: true,
  name: true,
  state: true,
  nextRunAt: true,
  intervalMinutes: true,
  recurrence: true,
  timeZone: true,
  revision: true,
}).extend({ promptPreview: z.string(), running: z.boolean() });
export type ScheduleSummarySchema = z.output<typeof ScheduleSummarySchema>;
