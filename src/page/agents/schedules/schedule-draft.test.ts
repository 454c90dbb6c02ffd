import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ScheduleSchema } from '../../../contracts/schedules/schedule.js';
import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import { draftOf, finishedConfig, newDraft, type ScheduleDraft, taskOf, timing } from './schedule-draft.js';

const now = Date.parse('2026-03-01T10:20:30.000Z');
beforeEach(() => void vi.useFakeTimers({ now }));
afterEach(() => void vi.useRealTimers());

const agent = { id: 'a1', name: 'Reporter', defaultTask: 'Report' } as AgentDirectoryRow;
const saved: ScheduleSchema = {
  id: '00000000-0000-4000-8000-000000000001',
  agentId: 'a1',
  name: 'Report',
  prompt: 'Report',
  firstRunAt: '2026-02-01T08:30:15.000Z',
  recurrence: 'daily',
  timeZone: 'America/New_York',
  intervalMinutes: 1440,
  outputFolder: 'agents/a1/scheduled',
  collectionMode: 'legacy',
  collectDevices: true,
  state: 'paused',
  nextRunAt: null,
  revision: 7,
};

const edited = (wall: string, config: Partial<ScheduleDraft['config']> = {}): ScheduleDraft => {
  const draft = draftOf(saved);
  return { ...draft, wall: wall || draft.wall, config: { ...draft.config, ...config } };
};

test('a new schedule proposes the saved task every day, first in an hour', () => {
  const draft = newDraft(agent);
  expect(draft.config).toMatchObject({
    ...{ name: 'Reporter task', prompt: 'Report', recurrence: 'daily', intervalMinutes: 1440 },
    ...{ outputFolder: 'agents/a1/scheduled', collectionMode: 'instructions' },
  });
  expect(draft.config.firstRunAt).toBe('2026-03-01T11:20:00.000Z');
});

test.each([
  ['none', '', ''],
  ['a blank one', '  ', ''],
  ['one of 500 characters', 'x'.repeat(500), 'x'.repeat(500)],
  ['one that is too long', 'x'.repeat(501), ''],
])('a saved task: %s', (_, defaultTask, task) => {
  expect(taskOf(newDraft({ ...agent, defaultTask }))).toBe(task);
});

test.each([
  ['is kept to the second when nobody touches it', edited(''), '2026-02-01T08:30:15.000Z'],
  ['is read again in another time zone', edited('', { timeZone: 'Asia/Taipei' }), '2026-01-31T19:30:00.000Z'],
  ['is the earlier one of a time that comes twice', edited('2026-11-01T01:30'), '2026-11-01T05:30:00.000Z'],
])('the first run %s', (_, draft, firstRunAt) => {
  const { revision: __, state: ___, nextRunAt: ____, ...config } = saved;
  expect(finishedConfig(draft, now)).toEqual({ ...config, timeZone: draft.config.timeZone, firstRunAt });
});

test.each([
  ['a time that clocks skip', edited('2026-03-08T02:30'), 'This local time does not exist.'],
  ['a new schedule in the past', { ...edited('2026-02-01T00:00'), revision: undefined }, 'Choose a future first run.'],
  ['a task that nobody wrote', { ...newDraft({ ...agent, defaultTask: '' }) }, 'Describe the task'],
  ['a blank task', edited('', { prompt: ' ' }), 'Use 1 to 500 characters.'],
  [
    'an interval that is shown and empty',
    edited('', { recurrence: 'interval', intervalMinutes: Number.NaN }),
    'expected number',
  ],
])('%s is not sent', (_, draft, reason) => {
  expect(() => finishedConfig(draft as ScheduleDraft, now)).toThrow(reason);
});

test('an interval that is empty and hidden hinders nobody', () => {
  expect(finishedConfig(edited('', { intervalMinutes: Number.NaN }), now).intervalMinutes).toBe(1440);
});

test.each([
  ['the next time', edited(''), 'Next run: Mar 2, 2026, 3:30 AM (America/New_York)'],
  ['a time that clocks skip', edited('2026-03-08T02:30'), 'Choose a valid local date and time.'],
  ['a date that has passed', edited('', { recurrence: 'once' }), 'This one-time date has passed.'],
  ['a zone that is being typed', edited('', { timeZone: 'America/New' }), 'Choose a valid date and IANA time zone.'],
  [
    'an interval that is being typed',
    edited('', { recurrence: 'interval', intervalMinutes: Number.NaN }),
    'Choose a valid date and IANA time zone.',
  ],
])('the line below the form tells of %s', (_, draft, text) => {
  expect(timing(draft, now).replaceAll('\u202f', ' ')).toContain(text);
});
