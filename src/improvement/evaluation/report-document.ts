import type { CaseOutcomeSchema } from '../../contracts/improvement/evaluation.js';
import type { EvaluationSummary, MatrixRow, ReportSchema } from '../../contracts/improvement/evaluations.js';

const LIMITS =
  'All attempts retained. Failed task checks are unclassified until reviewed; blocked/cancelled cases excluded from success-rate denominator. Available Pi token usage and cost estimates are reported; missing usage/pricing remains unknown. Estimates are not invoices. History is not conversation replay; fixture transcripts are cleaned.';

/** The report as its readers get it, with what follows from its outcomes. */
export function reportDocument(report: ReportSchema, summary: EvaluationSummary): string {
  const { keyHash: _key, requestHash: _request, status: _stored, ...kept } = report;
  const { version, id, plan, fingerprint, resourceHash, profiles, applicationVersion, createdAt, endedAt, outcomes } =
    kept;
  const { status, agentId, completedTrials, plannedTrials, stale } = summary;
  return JSON.stringify({
    version,
    id,
    plan,
    fingerprint,
    resourceHash,
    profiles,
    applicationVersion,
    status,
    createdAt,
    endedAt,
    outcomes,
    agentId,
    completedTrials,
    plannedTrials,
    stale,
    matrix: matrixOf(report, stale),
    limits: LIMITS,
  });
}

function matrixOf({ plan, outcomes }: ReportSchema, isStale: boolean): MatrixRow[] {
  return plan.tiers.flatMap((tier) =>
    plan.caseIds.map((caseId) => {
      const own = outcomes.filter((outcome) => outcome.tier === tier && outcome.caseId === caseId);
      return { tier, caseId, ...resultsOf(own, isStale) };
    }),
  );
}

function resultsOf(outcomes: readonly CaseOutcomeSchema[], isStale: boolean): Omit<MatrixRow, 'tier' | 'caseId'> {
  const count = (wanted: CaseOutcomeSchema['outcome']) => outcomes.filter(({ outcome }) => outcome === wanted).length;
  const [passed, failed] = [count('passed'), count('failed')];
  const amount = totalOf(outcomes.map(({ cost }) => cost?.amount ?? null));
  return {
    attempts: outcomes.length,
    passed,
    failed,
    blockedOrIncomplete: outcomes.length - passed - failed,
    measuredSuccessRate: passed + failed > 0 ? passed / (passed + failed) : null,
    durationMs: outcomes.reduce((sum, { durationMs }) => sum + durationMs, 0),
    cost: amount === null ? null : { amount, currency: 'USD', source: 'pi-estimate' },
    tokens: totalOf(outcomes.map(({ tokens }) => tokens)),
    recommendation: recommendationFor({ isStale, passed, failed }),
  };
}

/** The sum; unknown as soon as one of the amounts is, and without any. */
const totalOf = (amounts: readonly (number | null)[]): number | null =>
  amounts.reduce(
    (sum, amount) => (sum === null || amount === null ? null : sum + amount),
    amounts.length > 0 ? 0 : null,
  );

function recommendationFor({ isStale, passed, failed }: { isStale: boolean; passed: number; failed: number }): string {
  if (isStale) return 'Stale: explicitly rerun before relying on this evidence.';
  if (failed > 0) {
    return 'Expected task checks failed; cause is not established. Inspect evidence before attributing to model capability.';
  }
  return passed > 0
    ? 'Preliminary success for this Agent and fixture task only; no claim about untested combinations.'
    : 'Insufficient completed evidence; no model recommendation.';
}
