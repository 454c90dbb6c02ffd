import { copyFile, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { ScheduleSchema } from '../contracts/schedules/schedule.js';
import { ScheduledLab } from './scheduled-lab.fixture.js';
import type { Run } from './state.js';

const id = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`;

/** The `count` latest runs of these schedules, in turns. */
const runsOf = (schedules: readonly ScheduleSchema[], count: number): Run[] =>
  Array.from({ length: count }, (_, number) => {
    const { id: scheduleId = '', agentId = '' } = schedules[number % schedules.length] ?? {};
    const at = new Date(Date.parse('2023-01-01') + number * 60_000).toISOString();
    return {
      ...{ id: id(number), scheduleId, agentId, scheduledFor: at, startedAt: at, endedAt: at },
      ...{ status: 'succeeded', stage: 'succeeded', executionId: null, collectionId: null, analysisRunId: null },
      ...{ failure: null, outputPath: `scheduled/${scheduleId}/${id(number)}/result.json` },
      ...{ publication: 'saved', progress: [] },
    };
  });

test('past runs leave the state and stay readable, also after a crash on the way', async () => {
  const lab = await ScheduledLab.open('2024-01-01T00:00:00Z');
  const future = { firstRunAt: '2025-01-01T00:00:00Z' };
  const [first, second] = [await lab.create(future), await lab.create({ ...future, agentId: 'reader' })];
  const path = join(lab.workspace, '.ruravo', 'schedules', 'state.json');
  const state = JSON.parse(await readFile(path, 'utf8'));
  const runs = runsOf([first, second], 401);
  await writeFile(path, JSON.stringify({ ...state, runs, note: 'Written by somebody else.' }));
  const expected = (schedule: ScheduleSchema) =>
    runs.flatMap((run) => (run.scheduleId === schedule.id ? run.id : [])).reverse();
  const seen = async (schedule: ScheduleSchema) => (await lab.runs(schedule)).map((run) => run.id);
  expect(await seen(first)).toEqual(expected(first));

  for (const _ of ['moved', 'and once more']) {
    await copyFile(path, `${path}.before`);
    lab.start();
    await lab.look();
    const kept = JSON.parse(await readFile(path, 'utf8'));
    expect([kept.runs.length, kept.note]).toEqual([100, 'Written by somebody else.']);
    expect(await seen(first)).toEqual(expected(first));
    lab.kill();
    await copyFile(`${path}.before`, path); // the archive was written, the state was not
    expect(await seen(second)).toEqual(expected(second));
  }
  lab.start();
  await lab.look();

  const { runs: page, nextOffset } = await lab.schedules.history({ scheduleId: second.id, offset: 198 });
  expect([page.map((run) => run.id), nextOffset]).toEqual([[id(3), id(1)], null]);
  expect(await lab.schedules.history({ scheduleId: second.id, offset: 200 })).toEqual({ runs: [], nextOffset: null });
  await lab.schedules.delete(second.id);
  expect(await lab.record(second.id, id(1))).toEqual(runs[1]);
  expect(await lab.schedules.orphanAgentIds(new Set(['writer']))).toEqual(['reader']);
  const folders: string[] = [];
  await lab.schedules.deleteAgent('reader', async (retired) => void folders.push(...retired));
  expect(new Set(folders).size).toBe(200);
  expect(await lab.schedules.orphanAgentIds(new Set(['writer']))).toEqual([]);
  expect(await seen(first)).toEqual(expected(first));
});
