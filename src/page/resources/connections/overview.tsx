import { RefreshCw } from 'lucide-react';
import { useEffect, useMemo, useRef } from 'react';
import { Button } from '../../shared/kit/button.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { Section } from '../../shared/kit/section.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { ConnectionCreationRequests } from '../journey/creation-requests.js';
import { AccountList } from './account-list.js';
import { placesOf } from './account-status.js';
import { useConnections } from './connections-context.js';
import { Integrations } from './integrations.js';
import { SystemAccounts } from './system-accounts.js';

/** All accounts, by what they are, with the setups that are still under way. */
export function Overview() {
  const view = useConnections();
  const saved = useStore(view, (state) => state.saved);
  const setups = useStore(view, (state) => state.setups);
  const busy = useStore(view, (state) => state.busy);
  const places = useMemo(() => saved && placesOf(saved, setups), [saved, setups]);
  const list = useRef<HTMLDivElement>(null);
  useEffect(() => {
    list.current?.querySelector<HTMLElement>(`[data-account="${view.left}"]`)?.focus();
    view.left = undefined;
  }, [view]);

  return (
    <div ref={list} className="grid gap-4">
      {saved?.accounts.length === 0 && (
        <p className="max-w-160 text-pretty text-ink-2">
          {t(
            'Nothing is connected yet. You can also simply tell the assistant in Chat which program or web service you want to use: it prepares the connection with you.',
          )}
        </p>
      )}
      <ConnectionCreationRequests
        api={view.api}
        onOpen={({ id }) => view.openSetup(id)}
        onViewsChange={view.showSetups}
        newActions={<SystemAccounts places={places} />}
        pendingAccounts={
          places &&
          places.pending.length > 0 && (
            <div className="border-line [div+&]:border-t [div+&]:pt-3">
              <AccountList accounts={places.pending} />
            </div>
          )
        }
      />
      <Section
        title={t('Custom connection accounts')}
        hint={t(
          'Custom connection accounts use general authentication settings. System accounts are shown in their service cards above.',
        )}
        actions={
          <Button icon={RefreshCw} busy={busy} onClick={view.refreshStatus}>
            {t('Refresh status')}
          </Button>
        }
      >
        {places?.custom.length === 0 && (
          <p className="text-ink-3">{t('No custom connection accounts are ready yet.')}</p>
        )}
        {places && places.custom.length > 0 && <AccountList accounts={places.custom} />}
      </Section>
      <Disclosure title={t('Advanced settings')}>
        <Integrations />
      </Disclosure>
    </div>
  );
}
