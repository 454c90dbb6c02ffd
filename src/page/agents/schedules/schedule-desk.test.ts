import { expect, onTestFinished, test } from 'vitest';
import type { ScheduleSchema } from '../../../contracts/schedules/schedule.js';
import { readAgentDirectory } from '../../shared/agent-directory.js';
import { FakeHost, refusal } from '../../shared/bridge.fixture.js';
import { ScheduleDesk } from './schedule-desk.js';

/** A host that keeps schedules, and a desk at which one is being made. */
async function openDesk() {
  const host = new FakeHost();
  const saved: ScheduleSchema[] = [];
  Object.assign(host.answers, {
    'schedules.list': () => ({
      schedules: saved.map(({ prompt, ...row }) => ({ ...row, promptPreview: prompt, running: false })),
    }),
    'schedules.create': (config) => {
      const schedule: ScheduleSchema = {
        ...config,
        state: 'enabled',
        nextRunAt: config.firstRunAt,
        revision: 1,
      } as never;
      if (!saved.some(({ id }) => id === schedule.id)) saved.push(schedule);
      return schedule;
    },
    'schedules.delete': ({ scheduleId }) => ({ scheduleId, deleted: true }),
  } satisfies FakeHost['answers']);
  const desk = new ScheduleDesk(host.api, 'draft');
  onTestFinished(desk.start());
  const [agent] = await readAgentDirectory(host.api);
  desk.begin(agent);
  const draft = desk.state.draft;
  if (draft) desk.set({ draft: { ...draft, config: { ...draft.config, prompt: 'Report' } } });
  return { host, desk, saved };
}

test('after a lost answer the draft is still there, and saving it again makes no second schedule', async () => {
  const { host, desk, saved } = await openDesk();
  const { 'schedules.create': create } = host.answers;
  host.answers['schedules.create'] = async (config) => {
    await create?.(config);
    return refusal('EXECUTION_FAILED', 'schedules.create');
  };
  await desk.save();
  expect(desk.state).toMatchObject({ busy: undefined, draft: { config: { prompt: 'Report' } } });
  expect(desk.state.error).not.toBe('');
  Object.assign(host.answers, { 'schedules.create': create });
  await desk.save();
  expect(desk.state).toMatchObject({ draft: undefined, error: '', notice: 'Schedule created.' });
  expect(saved).toHaveLength(1);
});

test('what is saved counts as saved, although the list cannot be read', async () => {
  const { host, desk } = await openDesk();
  host.answers['schedules.list'] = () => refusal('EXECUTION_BUSY', 'schedules.list');
  await desk.save();
  expect(desk.state).toMatchObject({ busy: undefined, notice: 'Schedule created.' });
  await expect.poll(() => desk.state.unread).toContain('do not submit again');
});

test('a deleted schedule takes its history and its draft along', async () => {
  const { host, desk, saved } = await openDesk();
  await desk.save();
  await expect.poll(() => desk.state.schedules).toHaveLength(1);
  const [schedule] = saved;
  if (!schedule) throw new Error('Nothing was saved.');
  host.answers['schedules.inspect'] = () => ({ schedule, runs: [] });
  await desk.edit(schedule.id);
  desk.set({ history: schedule.id });
  host.answers['schedules.list'] = () => new Promise(() => {});
  await desk.remove(schedule.id);
  expect(desk.state).toMatchObject({ schedules: [], draft: undefined, history: undefined });
});
