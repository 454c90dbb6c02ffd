import { setTimeout as wait } from 'node:timers/promises';
import { failedWith } from '../kernel/errors.js';
import { cutText } from '../kernel/text.js';
import type { Claim } from './due-runs.js';
import { plannerOf } from './planner.js';
import type { ServiceParts } from './service-parts.js';
import { collectionOf, noted, type Run, withRuns } from './state.js';

const MAX_FAILURE = 500;
const RETRY_MS = 1_000;

/** Has a claimed run done, and writes down how far it is. Resolves when its end is published and saved. */
export async function executeRun(
  { store, work }: Pick<ServiceParts, 'store' | 'work'>,
  { schedule, run: claimed, workspace }: Claim & { readonly workspace: string },
  signal: AbortSignal,
): Promise<void> {
  let run = claimed;
  const save = () => store.access((file) => file.revise((state) => withRuns(state, [run])), workspace);
  const onProgress = async (stage: string, fields: Partial<Run> = {}) => {
    run = noted({ ...run, ...fields, stage }, stage);
    await save().catch((error) => console.error('The progress of a scheduled run was not saved:', error));
  };

  let failure: string | null = null;
  try {
    const state = await store.access((file) => file.read(), workspace);
    const planner = plannerOf(state, schedule.id);
    await work.run({ schedule, run, planner, collection: collectionOf(state), signal, onProgress });
  } catch (error) {
    failure = (error instanceof Error && cutText(error.message, { units: MAX_FAILURE })) || 'Execution failed.';
  }
  const status = signal.aborted ? 'cancelled' : failure === null ? 'succeeded' : 'failed';
  run = { ...run, status, stage: status, failure, endedAt: new Date().toISOString() };
  run = await work.published(workspace, run);
  await save().catch(async (error) => {
    await saveWithRoom(error, save, signal);
    if (run.publication === 'saved') return;
    run = await work.published(workspace, run);
    await save();
  });
  work.ended(run);
}

/** Tries again to save as long as the disk is full: a run that was done would count as interrupted. */
async function saveWithRoom(error: unknown, save: () => Promise<unknown>, signal: AbortSignal): Promise<void> {
  if (signal.aborted || !failedWith(error, 'ENOSPC', 'EDQUOT')) throw error;
  await wait(RETRY_MS, undefined, { signal }).catch(() => {}); // a stop is not kept waiting
  await save().catch((next) => saveWithRoom(next, save, signal));
}
