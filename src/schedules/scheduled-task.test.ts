import { expect, test } from 'vitest';
import { ScheduleSchema } from '../contracts/schedules/schedule.js';
import { scheduledTask } from './scheduled-task.js';

const scheduledFor = '2099-10-02T01:00:00.000Z';
const saved = { collectDevices: false, syslogPath: 'logs/"a".log' };
const additional = 'Additional requirements saved with this task:';

test.each([
  [
    { collectionMode: 'legacy', collectDevices: true, liveSyslog: { windowMinutes: 60, timeZone: 'Asia/Taipei' } },
    [
      additional,
      'Save a current device snapshot.',
      'Collect and review syslog from 2099-10-02T00:00:00.000Z through 2099-10-02T01:00:00.000Z, using source timezone Asia/Taipei; save the findings.',
    ],
  ],
  [
    { collectionMode: 'agent' },
    [additional, 'Review syslog from workspace file "logs/\\"a\\".log" and save the findings.'],
  ],
  [{ collectionMode: 'instructions' }, []],
])('%j adds to the task: %j', (settings, requirements) => {
  const schedule = ScheduleSchema.parse({
    id: '00000000-0000-4000-8000-000000000001',
    agentId: 'daily-manager',
    prompt: 'Look after the lab.',
    firstRunAt: scheduledFor,
    intervalMinutes: 60,
    state: 'enabled',
    nextRunAt: null,
    ...settings,
  });
  expect(scheduledTask(schedule, scheduledFor, saved).split('\n')).toEqual([
    'Look after the lab.',
    'Scheduled for: 2099-10-02T01:00:00.000Z. Schedule timezone: UTC.',
    ...requirements,
  ]);
});
