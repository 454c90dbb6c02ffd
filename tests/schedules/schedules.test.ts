import { randomUUID } from 'node:crypto';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import type { DataOf } from '../../src/contracts/families.js';
import { Workbench } from '../execution/workbench.js';

const HOUR_MS = 60 * 60 * 1_000;
const DAY_MS = 24 * HOUR_MS;

test('appointments are kept over a sleep, a kill in the middle of the work and days without the application', async () => {
  const clock = await openClock();
  const { application, provider } = await Workbench.open(clock.environment);
  provider.otherwise(() => [{ text: 'All is well.' }]);
  const { id: agentId } = await application.ask('agents.create', { name: 'Writer', purpose: 'Writes.' }, 'writer');
  const scheduleId = randomUUID();
  const first = Date.now() + HOUR_MS;
  const due = (days: number) => new Date(first + days * DAY_MS).toISOString();
  await application.ask('schedules.create', {
    ...{ id: scheduleId, agentId, prompt: 'Look after the lab.', firstRunAt: due(0) },
    ...{ recurrence: 'daily', timeZone: 'Asia/Taipei', intervalMinutes: 1, collectionMode: 'instructions' },
  });
  const latest = async (): Promise<Run | undefined> =>
    (await application.ask('schedules.inspect', { scheduleId })).runs[0];
  const until = async (isReached: (run: Run) => boolean): Promise<Run> => {
    for (;;) {
      const run = await latest();
      if (run && isReached(run)) return run;
      await wait(20);
    }
  };

  application.signal('SIGSTOP');
  await clock.set(HOUR_MS);
  application.signal('SIGCONT');
  const run = await until(({ status }) => status !== 'running');
  expect(run).toMatchObject({ status: 'succeeded', scheduledFor: due(0), publication: 'saved' });
  const report = await readFile(join(application.directory, 'output', run.outputPath.replace('.json', '.md')), 'utf8');
  expect(report).toContain('## Retained Agent result\n\nAll is well.\n');

  provider.otherwise(() => [{ text: 'I am about' }, { silence: true }]);
  await clock.set(HOUR_MS + DAY_MS);
  const killed = await until(({ executionId, scheduledFor }) => executionId !== null && scheduledFor === due(1));
  await application.kill();
  await clock.set(HOUR_MS + 4.5 * DAY_MS);
  await application.start();
  const missed = await until(({ executionId, scheduledFor }) => executionId !== null && scheduledFor === due(2));
  const { runs } = await application.ask('schedules.runs', { scheduleId });
  expect(runs).toMatchObject([
    { id: missed.id, status: 'running' },
    { id: killed.id, status: 'failed', stage: 'interrupted', publication: 'saved' },
    { id: run.id, status: 'succeeded' },
  ]);
  const { schedule } = await application.ask('schedules.inspect', { scheduleId });
  expect(schedule.nextRunAt).toBe(due(5));

  // Quitting is no accident: the work is stopped, and told of as such.
  expect(await application.stop()).toBe(0);
  await application.start();
  const stopped = await latest();
  expect(stopped).toMatchObject({ id: missed.id, status: 'cancelled', failure: 'Scheduled work cancelled.' });
  expect(stopped?.publication).toBe('saved');

  await clock.set(HOUR_MS + 5 * DAY_MS);
  const { executionId } = await until((run) => run.executionId !== null && run.scheduledFor === due(5));
  expect(await application.ask('schedules.delete', { scheduleId, confirm: true })).toEqual({
    scheduleId,
    deleted: true,
  });
  const execution = await application.ask('execution.status', { executionId: executionId ?? '' });
  expect(execution.status).toBe('cancelled');
});

type Run = DataOf<'schedules.inspect'>['runs'][number];

/** The clock of a program, which the test moves. */
async function openClock() {
  const folder = await mkdtemp(join(tmpdir(), 'clock-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const file = join(folder, 'offset');
  const set = (milliseconds: number) => writeFile(file, String(milliseconds));
  await set(0);
  const module = resolve(import.meta.dirname, '../kit/moved-clock.mjs');
  return { set, environment: { CLOCK_OFFSET_FILE: file, NODE_OPTIONS: `--import=${module}` } };
}
