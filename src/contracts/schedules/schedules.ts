import { z } from 'zod';
import { DigestSchema, UuidSchema } from '../identifiers.js';
import { type Family, LONG_WAIT_MS } from '../operation.js';
import { text } from '../text.js';
import {
  CollectionSettingsSchema,
  MAX_SCHEDULES,
  ScheduleConfig,
  ScheduleSchema,
  ScheduleSummarySchema,
  ScheduleUpdateSchema,
} from './schedule.js';
import { ScheduleRunSchema, ScheduleRunSummarySchema } from './schedule-run.js';

const scheduleId = UuidSchema;
const offset = z.int().min(0).default(0);
const nextOffset = z.int().nullable();

export const ScheduleControlSchema = z.strictObject({
  scheduleId,
  action: z.enum(['pause', 'resume', 'cancel', 'stop']),
});
export type ScheduleControlSchema = z.output<typeof ScheduleControlSchema>;

export const ScheduleHistorySchema = z.strictObject({ scheduleId, offset });
export type ScheduleHistorySchema = z.output<typeof ScheduleHistorySchema>;

/** `offset` is a position in the JSON text of the record, in UTF-16 units. */
export const ScheduleRunInspectSchema = z.strictObject({
  scheduleId,
  runId: UuidSchema,
  offset,
  expectedHash: text(64, 64).optional(),
});
export type ScheduleRunInspectSchema = z.output<typeof ScheduleRunInspectSchema>;

export const ScheduleRunPageSchema = z.strictObject({
  content: z.string(),
  sha256: DigestSchema,
  complete: z.boolean(),
  nextOffset,
});
export type ScheduleRunPageSchema = z.output<typeof ScheduleRunPageSchema>;

const common = {
  agents: 'allowed',
  needs: ['workspace'],
  errors: ['INVALID_REQUEST', 'EXECUTION_FAILED', 'EXECUTION_BUSY'],
  constraints: [
    `recurrence defaults to interval, as older schedules have it. once runs one time; daily and weekly repeat the wall time of firstRunAt in timeZone: a time that a clock change removes is skipped, of a repeated one the earlier counts. intervalMinutes is elapsed time, so 1440 is 24 hours and no calendar day. firstRunAt is an ISO instant with a zone. Choose collectionMode instructions for new schedules: the task starts directly, and what it collects is up to its instructions and the shared tools. The older agent mode with its daily-manager settings, and the legacy fields of a schedule, only add requirements to the task; the scheduler itself never collects anything. Runs happen only while the application is open. After a start, one overdue occurrence runs, the other missed ones are folded into it, and nextRunAt lies in the future again. Interrupted executions are never started again. The application creates no schedule by itself. A workspace holds at most ${MAX_SCHEDULES} schedules; of those, the one-time task that was completed first makes room for a new one.`,
    'schedules.delete needs confirm: true. It cancels future starts for good, waits until active work has ended and then removes the schedule; the Agent, its published reports and the run records stay. Confirm its absence with schedules.list: a deleted schedule can be neither resumed nor inspected. After a failed deletion list or inspect before retrying, since the schedule may be cancelled already. A running Agent cannot delete its own active schedule.',
    'The legacy fields collectDevices, syslogPath and liveSyslog become additional requirements of the task; liveSyslog asks for windowMinutes that end at scheduledFor, in its own source zone. Nothing is collected or reviewed before execution.start: the Agent chooses shared tools and verifies results by its instructions. Old collectionId and analysisRunId values stay readable in past runs; find new tool evidence with execution.inspect and in the output of the Agent. A run that succeeded says that the execution was completed, not that the task was done correctly. result.json and result.md stand in the output folder, by schedule id and run id, also when the run failed; publication tells whether they were written. pause leaves active work running, cancel waits for its end, resume keeps the cadence, stop ends only the active run and leaves future runs as they were.',
  ],
} as const;

const id = '00000000-0000-4000-8000-000000000001';
const runId = '00000000-0000-4000-8000-000000000002';
const morning = {
  firstRunAt: '2099-10-02T01:00:00Z',
  recurrence: 'daily',
  timeZone: 'Asia/Taipei',
  intervalMinutes: 1_440,
  collectionMode: 'instructions',
};
const example = (operation: string, input: object): readonly string[] => [
  `ruruvevev call ${operation} '${JSON.stringify(input)}'`,
];

export const schedules = {
  'schedules.create': {
    ...common,
    summary:
      'Create a named schedule that starts a task of an Agent once or again and again while the application is open. The caller makes the UUID: an identical retry returns the same schedule.',
    mutation: true,
    changes: 'work',
    takes: 'schedule',
    shows: 'nothing',
    input: ScheduleConfig,
    reply: ScheduleSchema,
    examples: example('schedules.create', {
      id,
      agentId: 'daily-manager',
      prompt: 'Review collected history and publish the daily report.',
      ...morning,
    }),
  },
  'schedules.update': {
    ...common,
    summary:
      'Replace the settings of a schedule at its expected revision. Stop its active work first; its identity and history remain. A field that is left out gets its default.',
    mutation: true,
    changes: 'schedule',
    shows: 'schedules',
    input: ScheduleUpdateSchema,
    reply: ScheduleSchema,
    examples: example('schedules.update', {
      scheduleId: id,
      expectedRevision: 1,
      agentId: 'daily-manager',
      name: 'Morning review',
      prompt: 'Review evidence and publish a report.',
      ...morning,
    }),
  },
  'schedules.list': {
    ...common,
    summary: 'List the schedules of the workspace.',
    mutation: false,
    shows: 'schedules',
    input: z.strictObject({}),
    reply: z.strictObject({ schedules: z.array(ScheduleSummarySchema) }),
    examples: example('schedules.list', {}),
  },
  'schedules.inspect': {
    ...common,
    summary:
      'Read the settings of a schedule and the record of its latest run, with its failure and publication state.',
    mutation: false,
    shows: 'schedules',
    input: z.strictObject({ scheduleId, includeRuns: z.boolean().default(true) }),
    reply: z.strictObject({ schedule: ScheduleSchema, runs: z.array(ScheduleRunSchema) }),
    examples: example('schedules.inspect', { scheduleId: id }),
  },
  'schedules.runs': {
    ...common,
    summary: 'Page through the runs of a schedule, the newest first, five on a page.',
    mutation: false,
    shows: 'schedules',
    input: ScheduleHistorySchema,
    reply: z.strictObject({ runs: z.array(ScheduleRunSummarySchema), nextOffset }),
    examples: example('schedules.runs', { scheduleId: id }),
  },
  'schedules.run.inspect': {
    ...common,
    summary:
      'Read the whole record of a run in pages. Pass sha256 back as expectedHash, so that all pages are of the same record.',
    mutation: false,
    shows: 'schedules',
    input: ScheduleRunInspectSchema,
    reply: ScheduleRunPageSchema,
    examples: example('schedules.run.inspect', { scheduleId: id, runId }),
  },
  'schedules.control': {
    ...common,
    summary:
      'Pause future runs, resume them at the same cadence, or stop only the active work. cancel, for older callers, ends active and future work.',
    mutation: true,
    changes: 'schedule',
    shows: 'schedules',
    patience: LONG_WAIT_MS,
    input: ScheduleControlSchema,
    reply: ScheduleSchema,
    examples: example('schedules.control', { scheduleId: id, action: 'pause' }),
  },
  'schedules.delete': {
    ...common,
    summary:
      'Delete a schedule once its active work has ended. The Agent, published reports and run records remain. Repeating it does no harm.',
    mutation: true,
    changes: 'schedule',
    shows: 'nothing',
    patience: LONG_WAIT_MS,
    input: z.strictObject({ scheduleId, confirm: z.literal(true) }),
    reply: z.strictObject({ scheduleId, deleted: z.literal(true) }),
    examples: example('schedules.delete', { scheduleId: id, confirm: true }),
  },
  'daily-manager.settings.get': {
    ...common,
    summary:
      'Read what existing agent-mode schedules of the daily manager collect. Kept for compatibility: new schedules follow the instructions of their Agent.',
    mutation: false,
    shows: 'nothing',
    input: z.strictObject({}),
    reply: CollectionSettingsSchema,
    examples: example('daily-manager.settings.get', {}),
  },
  'daily-manager.settings.update': {
    ...common,
    summary:
      'Change what existing agent-mode schedules of the daily manager collect. Kept for compatibility: new tasks say in their instructions what they need.',
    mutation: true,
    changes: 'agent',
    shows: 'nothing',
    input: CollectionSettingsSchema,
    reply: CollectionSettingsSchema,
    examples: example('daily-manager.settings.update', { collectDevices: false }),
  },
} as const satisfies Family;
