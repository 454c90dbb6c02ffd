import { useState } from 'react';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { Spinner } from '../../shared/kit/spinner.js';
import { t } from '../../shared/language/translate.js';
import { useNow } from '../../shared/use-now.js';
import type { Review } from './review-desk.js';
import { formatEvolveSummary } from './wording.js';

interface Props {
  review: Review | undefined;
  isRunning: boolean;
}

/** How a review goes, or what it has come to. */
export function EvolvePipelineAndScoreboard({ review, isRunning }: Props) {
  if (isRunning) return <Running />;
  return review ? <Result review={review} /> : null;
}

function Running() {
  const [startedAt] = useState(Date.now);
  const seconds = Math.max(0, Math.floor((useNow(true, startedAt) - startedAt) / 1_000));
  return (
    <section role="status" className="grid gap-1 rounded-lg bg-accent-soft px-4 py-3">
      <h3 className="flex items-center gap-2 font-semibold text-accent-ink">
        <Spinner />
        {t('Reviewing your Agent…')}
      </h3>
      {/* Nobody wants to hear each second. */}
      <p aria-live="off" className="tabular-nums">
        {t('Reading instructions and recent results. Elapsed: {seconds}s', { seconds })}
      </p>
      <p className="text-pretty text-ink-2">
        {t('Please keep this window open. Nothing is applied until you choose Apply changes.')}
      </p>
    </section>
  );
}

function Result({ review }: { review: Review }) {
  const { mutated, verdict, regime, changedResources } = review;
  const isAdvice = verdict.reason === 'review_only';
  const rate = regime.pass_rate;
  return (
    <section aria-label={t('Improvement summary')} className="grid gap-2 rounded-lg border border-line px-4 py-3">
      <h3 className="font-semibold">{headingOf(mutated, isAdvice)}</h3>
      <p className="wrap-anywhere whitespace-pre-line">
        {formatEvolveSummary(review).replace(/^Review only:\s*/i, '')}
      </p>
      {mutated && !isAdvice && (
        <p className="text-pretty text-ink-2">
          {t('This is a suggestion, not a verified improvement. Try a representative task after applying it.')}
        </p>
      )}
      <Disclosure title={t('Technical details (optional)')}>
        <div className="grid gap-1 text-ink-2">
          <p className="text-pretty">
            {t(
              'These statistics were captured during this review. They do not measure a new version and do not update after a chat trial.',
            )}
          </p>
          <p>
            {t('Previous execution success rate')}: {rate == null ? t('Unknown') : `${Math.round(rate * 100)}%`}
          </p>
          <p className="wrap-anywhere">
            {t('Updated resources:')} {changedResources.join(', ') || t('None')}
          </p>
        </div>
      </Disclosure>
    </section>
  );
}

function headingOf(mutated: boolean, isAdvice: boolean): string {
  if (isAdvice) return t('Advice ready — nothing changed');
  return mutated ? t('Suggestion ready — review before applying') : t('Review complete — no changes needed');
}
