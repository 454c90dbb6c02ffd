import { join } from 'node:path';
import type { CaseId, CaseOutcomeSchema } from '../../contracts/improvement/evaluation.js';
import type { ModelProfileSchema, ModelTierSchema } from '../../contracts/models/provider.js';
import { evaluationUsage } from '../../executions/service.js';
import { removeTree } from '../../kernel/remove-tree.js';
import type { Copy, OpenCopy } from './copy.js';
import type { CopyFolders } from './copy-folders.js';
import type { TriedAgent } from './evaluation-plans.js';
import { staysWithin } from './policy.js';
import { reproduce } from './reproduce.js';
import { tasks } from './tasks/tasks.js';
import { Blocked, Trial } from './trial.js';

/** One case, done once with one model. */
export interface Attempt {
  readonly tried: TriedAgent;
  readonly profile: ModelProfileSchema;
  readonly tier: ModelTierSchema;
  readonly caseId: CaseId;
  /** Counted from 1. */
  readonly attempt: number;
  readonly signal: AbortSignal;
}

/** Fails only when there is no application to try the agent in. */
export type RunAttempt = (attempt: Attempt) => Promise<CaseOutcomeSchema>;

type Result = Pick<CaseOutcomeSchema, 'outcome' | 'cause' | 'checks' | 'failureCode'>;

const RUN_MS = 90_000;

/** Has the agent do the case in a copy of the application that is made for it, and leaves nothing of that. */
export const attemptRunner =
  (openCopy: OpenCopy, folders: CopyFolders): RunAttempt =>
  async (attempt) => {
    const began = performance.now();
    const directory = await folders.make();
    try {
      const copy = await openCopy({ directory, timeoutMs: RUN_MS, policy: staysWithin });
      const trial = new Trial(copy, directory, attempt.tier, attempt.signal);
      const { tier, caseId, attempt: number } = attempt;
      let result: Result;
      try {
        result = await judge(copy, trial, attempt);
      } finally {
        trial.count();
        await copy.close().catch((error) => console.error('A copy of the application did not end:', error));
      }
      return {
        caseId,
        caseVersion: 1,
        tier,
        attempt: number,
        ...result,
        toolErrors: trial.toolErrors,
        executionIds: trial.executionIds,
        ...(await usageOf(trial)),
        durationMs: Math.round(performance.now() - began),
      };
    } finally {
      await removeTree(directory).catch((error) => console.error('A copy of the application is left behind:', error));
    }
  };

async function judge(copy: Copy, trial: Trial, { tried, profile, tier, caseId, signal }: Attempt): Promise<Result> {
  const modelProfiles = { high: profile, medium: profile, low: profile };
  await copy.services.store.update({ modelProfiles, defaultTier: tier });
  try {
    trial.agent = await reproduce(copy, tried);
    const checks = await tasks[caseId](trial);
    const passed = Object.values(checks).every(Boolean);
    return passed
      ? { outcome: 'passed', cause: 'none', checks, failureCode: null }
      : { outcome: 'failed', cause: 'task-unmet-unclassified', checks, failureCode: null };
  } catch (error) {
    const failureCode = error instanceof Blocked ? error.code : null;
    if (signal.aborted) return { outcome: 'cancelled', cause: 'cancelled', checks: {}, failureCode };
    if (!failureCode) console.error(`The case ${caseId} could not be tried:`, error);
    return { outcome: 'blocked', cause: causeOf(failureCode), checks: {}, failureCode };
  }
}

function causeOf(failureCode: string | null): CaseOutcomeSchema['cause'] {
  if (!failureCode) return 'product';
  if (/^(EVALUATION_UNSUPPORTED_|PROVIDER_)|^MODEL_UNAVAILABLE$/.test(failureCode)) return 'setup';
  return ['EXECUTION_TIMEOUT', 'EXECUTION_FAILED'].includes(failureCode) ? 'service' : 'product';
}

/** As the conversations tell it, which are complete by now. */
async function usageOf({ agents }: Trial): Promise<Pick<CaseOutcomeSchema, 'tokens' | 'cost'>> {
  const folders = agents.map(({ directory }) => join(directory, '.ruravo/sessions'));
  return evaluationUsage(folders).catch(() => ({ tokens: null, cost: null }));
}
