import { expect, test } from 'vitest';
import { runningAgent } from '../contracts/call.fixture.js';
import type { ScheduleSchema } from '../contracts/schedules/schedule.js';
import { ScheduledLab } from './scheduled-lab.fixture.js';

const id = '00000000-0000-4000-8000-000000000001';
const liveSyslog = { windowMinutes: 60, timeZone: 'UTC' };
const now = '2024-01-01T10:30:00Z';
const twoSources = 'Choose a workspace file or live syslog collection, not both.';
const archived = 'Restore the Agent before creating, editing or resuming its schedules.';

test('a repeated creation gives the same schedule, wherever that is by now', async () => {
  const lab = await ScheduledLab.open(now);
  await lab.create({ id, firstRunAt: '2024-01-01T09:00:00Z' });
  lab.isQuick = true;
  lab.start();
  await lab.look();
  await lab.idle();
  const repeated = await lab.create({ id, firstRunAt: '2024-01-01T09:00:00Z' });
  expect(repeated).toMatchObject({ state: 'enabled', revision: 1, nextRunAt: '2024-01-01T11:00:00.000Z' });
  await expect(lab.create({ id })).rejects.toThrow('Schedule ID already exists with different settings.');
  for (let count = 1; count < 8; count++) await lab.create({});
  await expect(lab.create({})).rejects.toThrow('Schedule limit reached.');
  await lab.schedules.delete(id);
  expect(await lab.create({ id })).toMatchObject({ state: 'enabled', revision: 1 });
});

test('others get at their schedules while it is looked up what the user has said to an agent', async () => {
  const lab = await ScheduledLab.open(now);
  const agent = runningAgent({ usersWords: async () => JSON.stringify(await lab.schedules.list()) });
  const schedule = await lab.create({}, agent);
  expect(await lab.update(schedule, { prompt: 'Water.' }, agent)).toMatchObject({ revision: 2 });
});

test('the one-time task that was done first makes room for a new one, and leaves its record', async () => {
  const lab = await ScheduledLab.open(now);
  lab.start();
  lab.isQuick = true;
  const doneAt = async (time: string) => {
    const schedule = await lab.create({ recurrence: 'once', firstRunAt: `2024-01-01T${time}:00Z` });
    await lab.look();
    await lab.idle();
    return schedule;
  };
  const [second, first] = [await doneAt('09:30'), await doneAt('09:00')];
  lab.isQuick = false;
  const running = await lab.create({ recurrence: 'once', firstRunAt: '2024-01-01T08:00:00Z' });
  await lab.look();
  await lab.begun(2);
  const [run] = await lab.runs(first);
  for (let count = 3; count < 9; count++) await lab.create({ firstRunAt: '2024-01-02T00:00:00Z' });
  const ids = (await lab.schedules.list()).schedules.map(({ id }) => id);
  expect([ids.length, ...[running, first, second].map(({ id }) => ids.includes(id))]).toEqual([8, true, false, true]);
  expect(await lab.record(first.id, run?.id ?? '')).toMatchObject({ status: 'succeeded' });
  const again = { id: first.id, recurrence: 'once', firstRunAt: '2024-01-01T09:00:00Z' } as const;
  await expect(lab.create(again)).rejects.toThrow('This schedule has run and is gone.');
});

test.each([
  [{ collectionMode: 'legacy', syslogPath: 'a.log', liveSyslog } as const, twoSources],
  [{ collectDevices: true }, 'Describe collection in the Agent task'],
])('settings that contradict each other are refused: %j', async (settings, reason) => {
  const lab = await ScheduledLab.open(now);
  await expect(lab.create(settings)).rejects.toThrow(reason);
  const schedule = await lab.create({});
  await expect(lab.update(schedule, settings)).rejects.toThrow(reason);
  expect((await lab.schedules.inspect(schedule.id, false)).schedule).toEqual(schedule);
});

test('an update replaces all settings, and only new times move the next run', async () => {
  const lab = await ScheduledLab.open(now);
  const daily = await lab.create({ recurrence: 'daily', firstRunAt: '2024-01-01T09:00:00Z' });
  const renamed = await lab.update(daily, { name: 'Round' });
  expect(renamed).toEqual({ ...daily, name: 'Round', revision: 2 }); // still due
  await expect(lab.update(daily, {})).rejects.toThrow('Schedule changed. Reload before editing.');
  await expect(lab.update(renamed, { agentId: 'reader' })).rejects.toThrow(
    'Agent of an existing schedule cannot change',
  );
  const hourly = await lab.update(renamed, { recurrence: undefined });
  expect(hourly).toMatchObject({ recurrence: 'interval', nextRunAt: '2024-01-01T11:00:00.000Z' });
  await expect(lab.update({ ...hourly, id }, {})).rejects.toThrow('Schedule not found.');

  const once = await lab.create({ recurrence: 'once', firstRunAt: '2024-01-01T10:00:00Z' });
  lab.isQuick = true;
  lab.start();
  await lab.look();
  await lab.idle();
  const past = { firstRunAt: '2024-01-01T10:15:00Z' };
  await expect(lab.update(once, past)).rejects.toThrow('Choose a future date for a one-time schedule.');
  expect(await lab.update(once, { name: 'Once' })).toMatchObject({ state: 'completed', nextRunAt: null });
  const again = await lab.update({ ...once, revision: 2 }, { firstRunAt: '2024-01-01T12:00:00+00:00' });
  expect(again).toMatchObject({ state: 'enabled', nextRunAt: '2024-01-01T12:00:00.000Z' });
});

test('a schedule rests, goes on at its old times, and ends', async () => {
  const lab = await ScheduledLab.open(now);
  const { id: scheduleId } = await lab.create({ firstRunAt: '2024-01-01T09:15:00Z' });
  const control = (
    action: 'pause' | 'resume' | 'cancel' | 'stop',
    schedule: Pick<ScheduleSchema, 'id'> = { id: scheduleId },
  ) => lab.schedules.control({ scheduleId: schedule.id, action });
  lab.start();
  await lab.look();
  await lab.begun(0);
  expect((await lab.schedules.list()).schedules).toMatchObject([{ running: true, state: 'enabled' }]);
  expect(await control('pause')).toMatchObject({ state: 'paused', revision: 2 });
  await lab.end(0);
  await lab.at('2024-01-01T15:00:00Z');
  expect(await lab.runs({ id: scheduleId })).toMatchObject([{ status: 'succeeded' }]);

  expect(await control('resume')).toMatchObject({
    state: 'enabled',
    revision: 3,
    nextRunAt: '2024-01-01T15:15:00.000Z',
  });
  await lab.at('2024-01-01T15:15:00Z');
  await lab.begun(1);
  await control('stop'); // resolves with the end
  expect(await lab.schedules.inspect(scheduleId, true)).toMatchObject({
    schedule: { state: 'enabled', revision: 3, nextRunAt: '2024-01-01T16:15:00.000Z' },
    runs: [{ status: 'cancelled', failure: 'Scheduled work cancelled.', publication: 'saved' }],
  });
  expect(await control('stop')).toMatchObject({ revision: 3 });
  expect(await control('cancel')).toMatchObject({ state: 'cancelled', revision: 4 });

  const once = await lab.create({ recurrence: 'once' });
  await control('pause', once);
  await expect(control('resume', once)).rejects.toThrow('This one-time schedule has no future occurrence.');

  lab.archived.add('writer');
  for (const refused of [control('resume'), lab.create({}), lab.update({ ...once, revision: 2 }, {})]) {
    await expect(refused).rejects.toThrow(archived);
  }
});

test('what existing schedules collect is kept apart from them', async () => {
  const lab = await ScheduledLab.open(now);
  expect(await lab.schedules.collectionSettings()).toEqual({ collectDevices: false });
  await lab.schedules.collectionSettings({ collectDevices: true });
  await lab.create({ agentId: 'daily-manager', collectionMode: 'agent' });
  await lab.create({ agentId: 'writer', collectionMode: 'agent' });
  lab.start();
  await lab.look();
  await lab.begun(1);
  const collects = lab.tasks.filter(({ prompt }) => prompt.includes('Save a current device snapshot.'));
  expect(collects.map(({ agentId }) => agentId)).toEqual(['daily-manager']);
});
