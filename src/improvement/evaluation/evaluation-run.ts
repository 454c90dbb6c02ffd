import { CaseOutcomeSchema } from '../../contracts/improvement/evaluation.js';
import type { ReportSchema } from '../../contracts/improvement/evaluations.js';
import type { Attempt, RunAttempt } from './attempt.js';
import type { TriedAgent } from './evaluation-plans.js';
import type { ReportStore } from './report-store.js';

interface Terms {
  readonly tried: TriedAgent;
  readonly runAttempt: RunAttempt;
  readonly signal: AbortSignal;
}

/** Makes all attempts of a report one after the other, and saves what came of each. Never fails: the report tells. */
export async function runEvaluation(
  reports: ReportStore,
  begun: ReportSchema,
  { tried, runAttempt, signal }: Terms,
): Promise<void> {
  let report = begun;
  let status: ReportSchema['status'] = 'completed';
  try {
    for (const attempt of attemptsOf(begun, tried, signal)) {
      const outcome = await runAttempt(attempt).catch((error) => outcomeWithout(attempt, error));
      report = { ...report, outcomes: [...report.outcomes, CaseOutcomeSchema.parse(outcome)] };
      await reports.save(report);
    }
    if (signal.aborted) status = 'cancelled';
  } catch (error) {
    console.error(`The evaluation ${report.id} could not go on:`, error);
    status = 'failed';
  }
  await reports
    .save({ ...report, status, endedAt: new Date().toISOString() })
    .catch((error) => console.error(`The end of the evaluation ${report.id} was not saved:`, error));
}

/** In the order of the plan, until it is told to stop. */
function* attemptsOf({ plan, profiles }: ReportSchema, tried: TriedAgent, signal: AbortSignal): Generator<Attempt> {
  for (const tier of plan.tiers) {
    const profile = profiles[tier];
    if (!profile) throw new Error(`The report has no profile for ${tier}.`);
    for (const caseId of plan.caseIds) {
      for (let attempt = 1; attempt <= plan.repetitions; attempt++) {
        if (signal.aborted) return;
        yield { tried, profile, tier, caseId, attempt, signal };
      }
    }
  }
}

/** What becomes of an attempt when there was no application to try the agent in. */
function outcomeWithout({ caseId, tier, attempt, signal }: Attempt, error: unknown): CaseOutcomeSchema {
  console.error(`The copy of the application for ${caseId} failed:`, error);
  return {
    caseId,
    caseVersion: 1,
    tier,
    attempt,
    ...(signal.aborted ? { outcome: 'cancelled', cause: 'cancelled' } : { outcome: 'blocked', cause: 'product' }),
    durationMs: 0,
    toolErrors: 0,
    executionIds: [],
    checks: {},
    failureCode: 'EVALUATION_RUNNER_FAILED',
    cost: null,
    tokens: null,
  };
}
