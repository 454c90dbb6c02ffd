import { Check, TriangleAlert } from 'lucide-react';
import { ask, type Bridge } from '../../shared/bridge.js';
import { Badge } from '../../shared/kit/badge.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { Section } from '../../shared/kit/section.js';
import { phrase, t } from '../../shared/language/translate.js';
import type { Account } from '../../shared/read-accounts.js';
import { ConnectionChangesReview } from '../connectors/connection-changes-review.js';
import { AccountSignIn } from './account-sign-in.js';
import { Deed } from './deed.js';
import { useJourney } from './journey-context.js';
import { linkGuide } from './journey-deeds.js';
import { isReady, mappedCapabilities } from './journey-progress.js';
import { enableSetupResource } from './setup-agent.js';
import { TrialReview } from './trial-review.js';

interface Props {
  account: Account;
}

/** Signing in, allowing and trying the account of the request. */
export function AccountControls({ account }: Props) {
  const { journey, facts, step } = useJourney();
  const { api } = journey;
  const { view, setup, approved, trialEnabled } = facts;
  const isSettled = isReady(facts);
  const isGuided = setup !== undefined && !setup.blocker;
  const look = isSettled ? 'solid' : 'line';
  return (
    <div data-setup="account" className="scroll-m-4">
      <Section
        name={t('Setup account controls')}
        title={step < 3 ? t('Sign in and allow access') : t('Account and access')}
      >
        <p className="flex flex-wrap items-center gap-2">
          <span className="wrap-anywhere">{account.accountEmail ?? account.label}</span>
          <State isDone={account.auth === 'authorized'} done={t('Signed in')} open={t('Sign-in needed')} />
          <State isDone={approved} done={t('App access allowed')} open={t('App access needed')} />
        </p>
        <Disclosure title={t('Sign-in and app access controls')} open={!isSettled}>
          <div className="grid gap-4">
            <AccountSignIn account={account} />
          </div>
        </Disclosure>
        {!isGuided && (
          <Deed look={look} work={() => linkGuide(api, view.creation)}>
            {t('Prepare task verification')}
          </Deed>
        )}
        {!view.creation.custom && approved && !trialEnabled && (
          <>
            <p className="text-pretty text-ink-2">
              {t(
                'Allow the setup assistant to use this integration for your trial. Other Agents keep their existing connector selections.',
              )}
            </p>
            <Deed
              look={isGuided ? look : 'line'}
              work={() => enableSetupResource(api, account.id, account.connectorId, mappedCapabilities(view.creation))}
            >
              {t('Enable for setup assistant')}
            </Deed>
          </>
        )}
        {setup && (
          <>
            <Deed look="line" isClosed={!isSettled} work={() => check(api, account.id)}>
              {t('Check service access')}
            </Deed>
            <TrialReview key={`${setup.setup.id} ${account.id}`} account={account} view={setup} />
          </>
        )}
        <div className="border-t border-line pt-4">
          <ConnectionChangesReview api={api} connectionId={account.id} />
        </div>
      </Section>
    </div>
  );
}

const State = ({ isDone, done, open }: { isDone: boolean; done: string; open: string }) => (
  <Badge tone={isDone ? 'ok' : 'warn'} icon={isDone ? Check : TriangleAlert}>
    {isDone ? done : open}
  </Badge>
);

async function check(api: Bridge, id: string): Promise<string> {
  await ask(api, 'connections.check', { id });
  return phrase('Service checks recorded. Review the remaining steps and verify a task result below.');
}
