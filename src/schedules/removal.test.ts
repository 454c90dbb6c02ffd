import { expect, test, vi } from 'vitest';
import { ScheduledLab } from './scheduled-lab.fixture.js';

test('a schedule goes when its run has ended, and leaves the record', async () => {
  const lab = await ScheduledLab.open('2024-01-01T00:00:00Z');
  const schedule = await lab.create({});
  const { id: scheduleId } = schedule;
  lab.start();
  await lab.look();
  await lab.begun(0);
  const [run] = await lab.runs(schedule);
  const isGone = lab.schedules.delete(scheduleId);
  const reason = 'Schedule deletion is in progress. Retry afterward.';
  await expect(lab.schedules.delete(scheduleId)).rejects.toThrow(reason);
  await expect(lab.create({ id: scheduleId })).rejects.toThrow(reason);
  await expect(lab.schedules.control({ scheduleId, action: 'resume' })).rejects.toThrow(reason);
  await isGone;
  expect(lab.schedules.isBusy()).toBe(false);
  expect([...lab.outcomes.values()]).toEqual(['cancelled']);
  const record = await lab.record(scheduleId, run?.id ?? '');
  expect(record).toMatchObject({ status: 'cancelled', publication: 'saved' });
  await expect(lab.runs(schedule)).rejects.toThrow('Schedule not found.');
  await lab.schedules.delete(scheduleId); // it is gone all the same
});

test('a schedule that is created again begins nothing that its predecessor had waited for', async () => {
  const lab = await ScheduledLab.open('2024-01-01T00:00:00Z');
  const { id } = await lab.create({});
  lab.busy.add('writer');
  lab.start();
  await lab.look();
  expect(await lab.runs({ id })).toMatchObject([{ stage: 'waiting' }]);
  await lab.schedules.delete(id);
  await lab.create({ id, firstRunAt: '2024-01-02T00:00:00Z' });
  lab.busy.clear();
  await lab.look();
  expect(await lab.runs({ id })).toMatchObject([{ status: 'cancelled', stage: 'skipped', publication: 'saved' }]);
  expect(lab.tasks).toEqual([]);
});

test('an agent takes its schedules and their runs along, once their files are safe', async () => {
  const lab = await ScheduledLab.open('2024-01-01T00:00:00Z');
  const running = await lab.create({ outputFolder: 'daily/lab' });
  const waiting = await lab.create({ firstRunAt: '2024-01-02T00:00:00Z' });
  const other = await lab.create({ agentId: 'reader', firstRunAt: '2024-01-02T00:00:00Z' });
  lab.start();
  await lab.look();
  await lab.begun(0);
  await expect(lab.schedules.pauseAgent('writer')).rejects.toThrow("Finish or stop the Agent's scheduled run");
  await lab.schedules.pauseAgent('reader');
  const [run] = await lab.runs(running);

  const full = vi.fn().mockRejectedValue(new Error('The disk is full.'));
  await expect(lab.schedules.deleteAgent('writer', full)).rejects.toThrow('The disk is full.');
  const states = (await lab.schedules.list()).schedules.map(({ state }) => state);
  expect(states).toEqual(['cancelled', 'cancelled', 'paused']);
  expect(await lab.schedules.orphanAgentIds(new Set(['reader']))).toEqual(['writer']);

  const putAside = vi.fn().mockResolvedValue(undefined);
  await lab.schedules.deleteAgent('writer', putAside);
  const folders = [`daily/lab/${running.id}`, `scheduled/${waiting.id}`, `daily/lab/${running.id}/${run?.id}`];
  expect(putAside).toHaveBeenCalledExactlyOnceWith(folders);
  expect((await lab.schedules.list()).schedules).toMatchObject([{ id: other.id }]);
  await expect(lab.record(running.id, run?.id ?? '')).rejects.toThrow('Run not found.');
  expect(await lab.schedules.orphanAgentIds(new Set(['reader']))).toEqual([]);
});
