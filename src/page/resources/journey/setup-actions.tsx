import { CircleCheck } from 'lucide-react';
import { Button } from '../../shared/kit/button.js';
import { Section } from '../../shared/kit/section.js';
import { t } from '../../shared/language/translate.js';
import { AccountControls } from './account-controls.js';
import { ConnectAccount } from './connect-account.js';
import { useJourney } from './journey-context.js';
import { changeState } from './journey-deeds.js';
import { touchesSource } from './journey-progress.js';
import { AskForMissing, MissingOperations } from './missing-operations.js';
import { ReviewOperations } from './review-operations.js';

/** What the user does beside talking to the assistant: nothing as long as the needs are not clear. */
export function SetupActions() {
  const { facts, step, missing, isPartlyUsable } = useJourney();
  const { view, draft, account } = facts;
  if (step === 0) return null;
  const isForeign = view.creation.custom !== undefined && touchesSource(view.gaps);
  const proposal = draft?.active || isForeign ? undefined : draft;
  return (
    <section aria-label={t('Setup actions')} className="grid gap-4">
      {view.creation.state !== 'active' ? (
        <Resume />
      ) : (
        <>
          {missing.length > 0 && <MissingOperations>{!proposal && <AskForMissing />}</MissingOperations>}
          {proposal && <ReviewOperations draft={proposal} />}
          {(view.phase === 'connect' || (isPartlyUsable && !account)) && <ConnectAccount />}
          {account && step !== 4 && (!draft || draft.active) && <AccountControls account={account} />}
          {step === 4 && <Finished />}
        </>
      )}
    </section>
  );
}

function Resume() {
  const { journey, facts, busy } = useJourney();
  const { creation } = facts.view;
  return (
    <Section title={creation.state === 'paused' ? t('Setup paused') : t('Setup cancelled')}>
      <Button
        look="solid"
        size="md"
        busy={busy}
        onClick={() => journey.act(() => changeState(journey.api, creation, 'active'))}
        className="justify-self-start"
      >
        {t('Resume setup')}
      </Button>
    </Section>
  );
}

function Finished() {
  const { back } = useJourney();
  return (
    <div
      role="status"
      className="grid justify-items-center gap-2 rounded-lg border border-line bg-raised p-8 text-center"
    >
      <CircleCheck aria-hidden className="size-6 text-ok-ink" strokeWidth={1.75} />
      <h3 className="text-lg font-semibold">{t('Connection setup complete')}</h3>
      <p className="max-w-120 text-pretty text-ink-2">
        {t(
          'The linked checks and your confirmed task result are current. Other targets still depend on account permissions.',
        )}
      </p>
      <Button look="solid" size="md" onClick={back} className="mt-2">
        {t('Done — all connections')}
      </Button>
    </div>
  );
}
