import type { ScheduleRunSchema, ScheduleRunSummarySchema } from '../contracts/schedules/schedule-run.js';
import type {
  ScheduleHistorySchema,
  ScheduleRunInspectSchema,
  ScheduleRunPageSchema,
} from '../contracts/schedules/schedules.js';
import { sha256 } from '../kernel/json.js';
import { textPage } from '../kernel/pages.js';
import { cutText } from '../kernel/text.js';
import { refused } from './refusals.js';
import { findSchedule } from './schedule-changes.js';
import type { ScheduleFile } from './schedule-file.js';

const PAGE_RUNS = 5;
const PAGE_UNITS = 800;
const FAILURE_UNITS = 200;

/** The newest first, those in the archive included. */
export async function latestRuns(
  file: ScheduleFile,
  scheduleId: string,
  { offset, count }: { readonly offset: number; readonly count: number },
): Promise<ScheduleRunSchema[]> {
  const state = await file.read();
  const recent = state.runs.filter((run) => run.scheduleId === scheduleId).reverse();
  const found = recent.slice(offset, offset + count);
  if (found.length === count) return found;
  const held = new Set(state.runs.map(({ id }) => id));
  const skipped = Math.max(0, offset - recent.length);
  for await (const run of file.archive.newestFirst(findSchedule(state, scheduleId), skipped, held)) {
    found.push(run);
    if (found.length === count) break;
  }
  return found;
}

export async function historyPage(file: ScheduleFile, { scheduleId, offset }: ScheduleHistorySchema) {
  findSchedule(await file.read(), scheduleId);
  const runs = await latestRuns(file, scheduleId, { offset, count: PAGE_RUNS + 1 });
  return {
    runs: runs.slice(0, PAGE_RUNS).map(summaryOf),
    nextOffset: runs.length > PAGE_RUNS ? offset + PAGE_RUNS : null,
  };
}

function summaryOf(run: ScheduleRunSchema): ScheduleRunSummarySchema {
  const { id, status, stage, startedAt, endedAt, executionId, outputPath, publication, failure } = run;
  const isLong = failure !== null && failure.length > FAILURE_UNITS;
  const told = isLong ? `${cutText(failure, { units: FAILURE_UNITS })}…` : failure;
  return { id, status, stage, startedAt, endedAt, executionId, outputPath, publication, failure: told };
}

/** The record of a run as text. Its schedule may be gone. */
export async function runPage(
  file: ScheduleFile,
  { scheduleId, runId, offset, expectedHash }: ScheduleRunInspectSchema,
): Promise<ScheduleRunPageSchema> {
  const { runs } = await file.read();
  const recent = runs.find((candidate) => candidate.id === runId && candidate.scheduleId === scheduleId);
  const run = recent ?? (await file.archive.find(scheduleId, runId));
  if (!run) throw refused('Run not found.');
  const text = JSON.stringify(run);
  const hash = sha256(text);
  if (expectedHash !== undefined && expectedHash !== hash) throw refused('Run changed; refresh its details.');
  return { ...textPage(text, offset, { units: PAGE_UNITS }), sha256: hash };
}
