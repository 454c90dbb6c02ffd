import { RefreshCw } from 'lucide-react';
import { Button } from '../../shared/kit/button.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { t } from '../../shared/language/translate.js';
import { ConnectionAssistant } from './assistant.js';
import { InnerNavigation } from './inner-navigation.js';
import { useJourney } from './journey-context.js';
import { changeState } from './journey-deeds.js';
import { RequestSummary } from './request-summary.js';
import { SetupActions } from './setup-actions.js';
import { Header, Outcome, Progress } from './setup-head.js';

/** One setup: where it stands, what to do next, the assistant, and the ways out. */
export function SetupWorkspace() {
  const { journey, facts, busy, back } = useJourney();
  const { creation, phase } = facts.view;
  const isActive = creation.state === 'active';
  return (
    <InnerNavigation>
      <FocusKeeper aria-label={t('Connection setup workspace')} className="grid max-w-189 gap-5 outline-0">
        <Header />
        <Progress />
        <Outcome />
        <ConnectionAssistant
          creation={creation}
          send={journey.send}
          busy={busy || !isActive}
          initialContent={<RequestSummary />}
        >
          <SetupActions />
        </ConnectionAssistant>
        <footer className="grid gap-2 border-t border-line pt-3">
          <p className="text-xs text-pretty text-ink-3">
            {t('Continue later leaves this saved setup available. Pause setup marks it paused until you resume.')}
          </p>
          <div className="-ml-2 flex flex-wrap gap-2">
            {phase !== 'complete' && <Button onClick={back}>{t('Continue later')}</Button>}
            <Button icon={RefreshCw} busy={busy} onClick={() => journey.act(async () => {})}>
              {t('Refresh progress')}
            </Button>
            {isActive && phase !== 'complete' && (
              <Button busy={busy} onClick={() => journey.act(() => changeState(journey.api, creation, 'paused'))}>
                {t('Pause setup')}
              </Button>
            )}
          </div>
        </footer>
      </FocusKeeper>
    </InnerNavigation>
  );
}
