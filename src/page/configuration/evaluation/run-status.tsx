import type { EvaluationSummary, MatrixRow } from '../../../contracts/improvement/evaluations.js';
import { Button } from '../../shared/kit/button.js';
import { intoView } from '../../shared/kit/into-view.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import type { AgentTest } from './agent-test.js';

interface Props {
  test: AgentTest;
  run: EvaluationSummary;
  isBusy: boolean;
}

/** How far a test is, and what the agent has managed. */
export function RunStatus({ test, run, isBusy }: Props) {
  const { id, status, completedTrials, plannedTrials, stale } = run;
  const rows = useStore(test, (state) => state.rows);
  return (
    <>
      <div ref={intoView} className="flex flex-wrap items-center gap-2">
        <p role="status">
          {status}: {completedTrials}/{plannedTrials} {t('trials')}
          {stale && ' — configuration changed; result is stale'}
        </p>
        {status === 'running' && (
          <Button look="line" busy={isBusy} onClick={() => test.cancel(id)}>
            {t('Cancel test')}
          </Button>
        )}
      </div>
      {rows.map((row) => (
        <Row key={`${row.caseId}/${row.tier}`} row={row} />
      ))}
    </>
  );
}

function Row({ row }: { row: MatrixRow }) {
  const { caseId, tier, passed, attempts, failed, blockedOrIncomplete, durationMs, cost, recommendation } = row;
  const price = cost ? t('estimated {v0} {v1}', { v0: cost.amount.toFixed(4), v1: cost.currency }) : t('unknown');
  return (
    <section ref={intoView} className="grid gap-1 rounded-md border border-line p-3 text-pretty">
      <h4 className="font-semibold">
        {caseId} / {tier}
      </h4>
      <p>
        {passed}/{attempts} {t('passed,')} {failed} {t('failed,')} {blockedOrIncomplete} {t('blocked/incomplete.')}{' '}
        {(durationMs / 1_000).toFixed(1)} {t('seconds. Cost:')} {price}.
      </p>
      <p className="text-ink-2">{recommendation}</p>
    </section>
  );
}
