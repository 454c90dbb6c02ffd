import { ask } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { intoView } from '../../shared/kit/into-view.js';
import { t } from '../../shared/language/translate.js';
import type { Account } from '../../shared/read-accounts.js';
import { useJourney } from './journey-context.js';
import type { SetupView } from './journey-facts.js';
import { canTry, isReady, stageOf, trialHint } from './journey-progress.js';
import { TrialForm } from './trial-form.js';
import { TrialResults } from './trial-results.js';
import { useTrialRuns } from './use-trial-runs.js';

interface Props {
  account: Account;
  /** The guide that is to be proved. */
  view: SetupView;
}

/** Shows with a harmless read that the connection does what it is for. Nothing counts before the user has said so. */
export function TrialReview({ account, view }: Props) {
  const journeyView = useJourney();
  const { facts, missing } = journeyView;
  const trial = useTrialRuns(view);
  const { runs, reading } = trial;
  const { setup, status, activity, stages } = view;
  const isPartial = missing.length > 0;
  const isResting = status === 'review-required' || setup.state !== 'active';
  const canRun = !isResting && canTry(facts, journeyView);
  const hint = trialHint(facts, view, canRun);
  const isConfirmed = facts.trialEnabled && stageOf(view, 6) === 'complete';
  return (
    <section aria-label={t('Verify connection task')} className="grid gap-3 border-t border-line pt-4">
      <h3 className="font-semibold">
        {isPartial ? t('Try the available operations') : t('Test and confirm the result')}
      </h3>
      {isPartial && (
        <p className="text-pretty text-ink-2">
          {t(
            'This trial covers available operations only. Missing requirements remain above; full-task confirmation and completion stay unavailable.',
          )}
        </p>
      )}
      {activity && (
        <p role="status" className="text-pretty text-ink-2">
          {activity}
        </p>
      )}
      {hint && <p className="text-pretty text-ink-2">{t(hint)}</p>}
      {isResting ? (
        <Resting view={view} />
      ) : (
        <>
          {canRun && <TrialForm account={account} task={setup.task} trial={trial} />}
          {runs?.length === 0 && (
            <p role="status" className="text-ink-2">
              {t('No completed trials are available yet. Run the task here, then review its result.')}
            </p>
          )}
          {runs && runs.length > 0 && (
            <TrialResults key={reading} runs={runs} setup={setup} isConfirmed={isConfirmed} />
          )}
          {isConfirmed && !isPartial && <Decide setup={setup} action="finish" label={t('Finish setup')} />}
        </>
      )}
      <Disclosure title={t('Verification details')}>
        <ol className="grid gap-1">
          {stages.map(({ number, label, state, detail }) => (
            <li key={number} className="text-pretty text-ink-2">
              <span className="font-medium text-ink">{t(label)}</span>: {t(state)} — {t(detail)}
            </li>
          ))}
        </ol>
      </Disclosure>
    </section>
  );
}

/** The guide is over, put aside, or no longer true. */
function Resting({ view: { setup, status, blocker } }: { view: SetupView }) {
  if (status === 'complete') return <p>{t('Task result confirmed. Setup saved.')}</p>;
  return (
    <>
      <p className="text-pretty">{t('Resume and recheck the saved setup before testing.')}</p>
      <Decide setup={setup} action="resume" label={t('Resume and recheck')} isBlocked={blocker !== null} />
    </>
  );
}

interface DecideProps {
  setup: SetupView['setup'];
  action: 'resume' | 'finish';
  label: string;
  isBlocked?: boolean;
}

function Decide({ setup: { id, revision: expectedRevision }, action, label, isBlocked }: DecideProps) {
  const { journey, facts, busy } = useJourney();
  const { api, act } = journey;
  return (
    <Button
      ref={intoView}
      look={isReady(facts) ? 'solid' : 'line'}
      size="md"
      busy={busy || isBlocked}
      onClick={() =>
        act(async () => void (await ask(api, 'connections.setup.update', { id, expectedRevision, action })))
      }
      className="scroll-m-4 justify-self-start"
    >
      {label}
    </Button>
  );
}
