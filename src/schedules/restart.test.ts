import { mkdir, readdir, readFile, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, expect, test, vi } from 'vitest';
import { ScheduleFile } from './schedule-file.js';
import { ScheduledLab } from './scheduled-lab.fixture.js';

afterEach(() => void vi.restoreAllMocks());

const failure = 'Application stopped before completion; no automatic replay.';

test.each<[string, (lab: ScheduledLab) => unknown, object]>([
  ['while it waits for its agent', (lab) => lab.busy.add('writer'), { stage: 'skipped', executionId: null }],
  ['while its agent works', (lab) => lab.begun(0), { stage: 'interrupted', executionId: expect.any(String) }],
  [
    'while its result is being published',
    async (lab) => {
      lab.disk = 'stuck';
      lab.outcomes.set(await lab.begun(0), 'succeeded');
    },
    { stage: 'interrupted', executionId: expect.any(String) },
  ],
])('a run that is cut off %s is told of as failed and never repeated', async (_, prepare, ending) => {
  const lab = await ScheduledLab.open('2024-01-01T00:00:00Z');
  const schedule = await lab.create({});
  const prepared = prepare(lab);
  lab.start();
  await lab.look();
  await prepared;
  await wait(300); // it gets as far as it can
  lab.kill();
  lab.disk = 'sound';
  lab.busy.clear();
  const before = lab.tasks.length;
  lab.start();
  await lab.look();
  const [run] = await lab.runs(schedule);
  expect(run).toMatchObject({ ...ending, status: 'failed', failure, publication: 'saved' });
  expect(lab.files.get(run?.outputPath.replace('.json', '.md') ?? '')).toContain(`Status: failed\n`);
  expect(lab.tasks).toHaveLength(before);
  await lab.at('2024-01-01T01:00:00Z');
  await lab.end(before);
  expect(await lab.runs(schedule)).toMatchObject([{ status: 'succeeded' }, { status: 'failed' }]);
});

test('the end of a run waits for room on the disk', async () => {
  const lab = await ScheduledLab.open('2024-01-01T00:00:00Z');
  const { revise } = ScheduleFile.prototype;
  vi.spyOn(ScheduleFile.prototype, 'revise').mockImplementation(async function (this: ScheduleFile, change) {
    if (lab.disk === 'full') throw Object.assign(new Error('No space.'), { code: 'ENOSPC' });
    return revise.call(this, change);
  });
  vi.spyOn(console, 'error').mockReturnValue();
  const schedule = await lab.create({});
  lab.start();
  await lab.look();
  const executionId = await lab.begun(0);
  await vi.waitFor(async () => expect(await lab.runs(schedule)).toMatchObject([{ executionId }]));
  lab.disk = 'full';
  lab.outcomes.set(executionId, 'succeeded');
  await wait(500);
  lab.disk = 'sound';
  await lab.idle();
  expect(await lab.runs(schedule)).toMatchObject([{ status: 'succeeded', publication: 'saved' }]);
});

test('what could not be published gets another chance at the next start', async () => {
  const lab = await ScheduledLab.open('2024-01-01T00:00:00Z');
  vi.spyOn(console, 'error').mockReturnValue();
  lab.isQuick = true;
  lab.disk = 'full';
  const schedule = await lab.create({ recurrence: 'once' });
  lab.start();
  await lab.look();
  await lab.idle();
  expect(await lab.runs(schedule)).toMatchObject([{ status: 'succeeded', publication: 'failed' }]);
  lab.disk = 'sound';
  await lab.look();
  expect(lab.files.size).toBe(0);
  lab.kill();
  lab.start();
  await lab.look();
  expect(await lab.runs(schedule)).toMatchObject([{ status: 'succeeded', publication: 'saved' }]);
  expect(lab.files.size).toBe(2);
});

test.each([
  ['no JSON', '{'],
  ['of another version', '{"version":2,"schedules":[],"runs":[]}'],
  ['without runs', '{"version":1,"schedules":[]}'],
])('a state file that is %s stays as it is', async (_, text) => {
  const lab = await ScheduledLab.open('2024-01-01T00:00:00Z');
  const errors = vi.spyOn(console, 'error').mockReturnValue();
  await lab.create({});
  const path = join(lab.workspace, '.ruravo', 'schedules', 'state.json');
  await writeFile(path, text);
  lab.start();
  for (let second = 0; second < 3; second++) await expect(lab.look()).rejects.toThrow('Invalid schedule state.');
  expect(errors).toHaveBeenCalledOnce();
  await expect(lab.create({})).rejects.toThrow('Invalid schedule state.');
  expect(await readFile(path, 'utf8')).toBe(text);
});

test('a link in place of the folder is not followed', async () => {
  const lab = await ScheduledLab.open('2024-01-01T00:00:00Z');
  const elsewhere = join(lab.workspace, 'elsewhere');
  await mkdir(elsewhere);
  await mkdir(join(lab.workspace, '.ruravo'));
  await symlink(elsewhere, join(lab.workspace, '.ruravo', 'schedules'));
  const reason = 'Schedule state cannot use symbolic links.';
  await expect(lab.create({})).rejects.toThrow(reason);
  await expect(lab.schedules.list()).rejects.toThrow(reason);
  expect(await readdir(elsewhere)).toEqual([]);
});
