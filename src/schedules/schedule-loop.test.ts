import { expect, test, vi } from 'vitest';
import type { ScheduleSchema } from '../contracts/schedules/schedule.js';
import { ScheduledLab } from './scheduled-lab.fixture.js';

const outdated = 'Pending task changed or was cancelled.';
const newYork = 'America/New_York';

test.each([
  {
    name: 'the clock of New York is put forward past one run',
    settings: { recurrence: 'daily', timeZone: newYork, firstRunAt: '2024-03-09T07:30:00Z' } as const,
    minutes: ['2024-03-09T07:30', '2024-03-10T07:29', '2024-03-10T07:30', '2024-03-10T12:00', '2024-03-11T06:30'],
    ran: ['2024-03-09T07:30:00Z', '2024-03-11T06:30:00.000Z'],
  },
  {
    name: 'the clock of New York is put back over a run',
    settings: { recurrence: 'daily', timeZone: newYork, firstRunAt: '2024-11-02T05:30:00Z' } as const,
    minutes: ['2024-11-02T05:30', '2024-11-03T05:30', '2024-11-03T06:30', '2024-11-04T05:30', '2024-11-04T06:30'],
    ran: ['2024-11-02T05:30:00Z', '2024-11-03T05:30:00.000Z', '2024-11-04T06:30:00.000Z'],
  },
  {
    name: 'Taipei leaves its clocks alone',
    settings: { recurrence: 'daily', timeZone: 'Asia/Taipei', firstRunAt: '2024-03-09T08:00:00+08:00' } as const,
    minutes: ['2024-03-08T23:59', '2024-03-09T00:00', '2024-03-10T00:00', '2024-11-03T00:00', '2024-11-04T00:00'],
    ran: [
      '2024-03-09T08:00:00+08:00',
      '2024-03-10T00:00:00.000Z',
      '2024-03-11T00:00:00.000Z',
      '2024-11-04T00:00:00.000Z',
    ],
  },
])('$name', async ({ settings, minutes, ran }) => {
  const lab = await ScheduledLab.open('2024-01-01T00:00:00Z');
  lab.isQuick = true;
  const schedule = await lab.create(settings);
  lab.start();
  for (const minute of minutes) {
    await lab.at(`${minute}:00Z`);
    await lab.idle();
  }
  const runs = [];
  for (const { id } of await lab.runs(schedule)) runs.push(await lab.record(schedule.id, id));
  expect(runs.map(({ scheduledFor }) => scheduledFor).reverse()).toEqual(ran);
});

test('what was missed while nobody was there is one run, and the times stay those of the first', async () => {
  const lab = await ScheduledLab.open('2024-01-01T00:00:00Z');
  const schedule = await lab.create({ firstRunAt: '2024-01-01T00:15:00Z' });
  lab.start();
  await lab.at('2024-01-01T00:15:00Z');
  await lab.end(0);
  lab.kill();
  vi.setSystemTime('2024-01-04T08:00:00Z');
  lab.start();
  await lab.look();
  await lab.begun(1);
  expect(lab.tasks.map(({ prompt }) => /Scheduled for: (\S+)\./.exec(prompt)?.[1])).toEqual([
    '2024-01-01T00:15:00Z',
    '2024-01-01T01:15:00.000Z',
  ]);
  // The run goes on for two and a half hours.
  await lab.at('2024-01-04T09:15:00Z');
  await lab.at('2024-01-04T10:30:00Z');
  expect(lab.tasks).toHaveLength(2);
  await lab.end(1);
  await lab.look();
  await lab.end(2);
  const { schedule: now, runs } = await lab.schedules.inspect(schedule.id, true);
  expect(runs).toMatchObject([{ scheduledFor: '2024-01-04T08:15:00.000Z', status: 'succeeded' }]);
  expect(now.nextRunAt).toBe('2024-01-04T11:15:00.000Z');
});

test('a clock that was wrong for a while does not silence a schedule, and nothing runs twice', async () => {
  const lab = await ScheduledLab.open('2024-01-01T00:00:00Z');
  lab.isQuick = true;
  const schedule = await lab.create({ firstRunAt: '2024-01-01T01:00:00Z' });
  lab.start();
  const runsAfter = async (instant: string) => {
    await lab.at(instant);
    await lab.idle();
    return (await lab.runs(schedule)).length;
  };
  expect(await runsAfter('2024-01-01T01:00:00.200Z')).toBe(1);
  expect(await runsAfter('2024-01-01T00:59:59.900Z')).toBe(1);
  expect(await runsAfter('2024-01-01T01:00:01Z')).toBe(1);
  expect(await runsAfter('2030-01-01T00:00:00Z')).toBe(2);
  expect(await runsAfter('2024-01-01T01:30:00Z')).toBe(2);
  expect(await runsAfter('2024-01-01T02:00:00Z')).toBe(3);
});

test.each(['whileRemovingConnection', 'whileSwitchingWorkspace'] as const)('nothing begins %s', async (change) => {
  const lab = await ScheduledLab.open('2024-01-01T00:00:00Z');
  const schedule = await lab.create({ firstRunAt: '2024-01-01T00:15:00Z' });
  lab.start();
  await lab.marks[change](async () => {
    await lab.at('2024-01-01T00:15:00Z');
    expect(await lab.runs(schedule)).toEqual([]);
  });
  await lab.look();
  await lab.begun(0);
  expect(await lab.runs(schedule)).toMatchObject([{ status: 'running' }]);
});

test('an agent does one thing after the other; what waits takes in later times', async () => {
  const lab = await ScheduledLab.open('2024-01-01T00:00:00Z');
  const late = await lab.create({ firstRunAt: '2024-01-01T03:00:00+01:00', intervalMinutes: 1 });
  const early = await lab.create({ firstRunAt: '2024-01-01T01:59:59Z', recurrence: 'once' });
  const other = await lab.create({ firstRunAt: '2024-01-01T02:00:00Z', agentId: 'reader' });
  lab.start();
  await lab.at('2024-01-01T02:00:00Z');
  await lab.begun(1);
  expect(lab.tasks.map(({ agentId }) => agentId).sort()).toEqual(['reader', 'writer']);
  expect((await lab.schedules.inspect(early.id, false)).schedule).toMatchObject({
    state: 'completed',
    nextRunAt: null,
  });
  expect(await lab.runs(late)).toMatchObject([{ status: 'running', stage: 'waiting', executionId: null }]);
  await lab.at('2024-01-01T02:01:00Z');
  await lab.look(); // nothing new
  await lab.at('2024-01-01T02:02:30Z');
  for (const task of [0, 1]) lab.outcomes.set(await lab.begun(task), 'succeeded');
  await lab.idle();
  await lab.look();
  await lab.end(2);
  const { schedule, runs } = await lab.schedules.inspect(late.id, true);
  expect(schedule.nextRunAt).toBe('2024-01-01T02:03:00.000Z');
  expect(runs).toMatchObject([{ scheduledFor: '2024-01-01T03:00:00+01:00', startedAt: '2024-01-01T02:02:31.000Z' }]);
  const stages = ['coalesced', 'coalesced', 'starting Agent', 'Agent running', 'publishing scheduled result'];
  expect(runs[0]?.progress.map(({ stage }) => stage)).toEqual(stages);
  expect(await lab.runs(other)).toMatchObject([{ status: 'succeeded' }]);
});

test('a task waits when somebody gives its agent other work in the same moment', async () => {
  const lab = await ScheduledLab.open('2024-01-01T00:00:00Z');
  lab.isQuick = true;
  lab.rivals = 2;
  const schedule = await lab.create({});
  lab.start();
  await lab.look();
  await lab.idle();
  expect(await lab.runs(schedule)).toMatchObject([{ status: 'succeeded' }]);

  lab.rivals = Number.POSITIVE_INFINITY;
  await lab.at('2024-01-01T01:00:00Z');
  await lab.schedules.control({ scheduleId: schedule.id, action: 'stop' });
  await lab.idle();
  expect((await lab.runs(schedule))[0]).toMatchObject({ status: 'cancelled' });
});

test('an agent that cannot be asked for holds up nobody, and gets its task later', async () => {
  const lab = await ScheduledLab.open('2024-01-01T00:00:00Z');
  lab.isQuick = true;
  const late = await lab.create({ firstRunAt: '2023-01-01T00:00:00Z' });
  await lab.create({ agentId: 'reader' });
  lab.broken.add('writer');
  lab.start();
  await lab.look();
  await lab.idle();
  expect(lab.tasks.map(({ agentId }) => agentId)).toEqual(['reader']);
  lab.broken.clear();
  await lab.look();
  await lab.idle();
  expect(await lab.runs(late)).toMatchObject([{ status: 'succeeded' }]);
});

test.each<[string, (lab: ScheduledLab, schedule: ScheduleSchema) => Promise<unknown>, string | null]>([
  ['edited', (lab, schedule) => lab.update(schedule, { prompt: 'Sleep.' }), outdated],
  ['paused', (lab, { id }) => lab.schedules.control({ scheduleId: id, action: 'pause' }), outdated],
  ['stopped', (lab, { id }) => lab.schedules.control({ scheduleId: id, action: 'stop' }), null],
  ['deleted', (lab, { id }) => lab.schedules.delete(id), outdated],
])('a run that still waits ends with its published reason when its schedule is %s', async (_, change, failure) => {
  const lab = await ScheduledLab.open('2024-01-01T00:00:00Z');
  lab.busy.add('writer');
  const schedule = await lab.create({});
  lab.start();
  await lab.look();
  const [waiting] = await lab.runs(schedule);
  await change(lab, { ...schedule, nextRunAt: '' });
  lab.busy.clear();
  await lab.look();
  const record = await lab.record(schedule.id, waiting?.id ?? '');
  expect(record).toMatchObject({ status: 'cancelled', stage: 'skipped', failure, publication: 'saved' });
  expect(JSON.parse(lab.files.get(record.outputPath) ?? '')).toEqual(record);
  expect(lab.tasks).toEqual([]);
});
