import { useEffect, useState } from 'react';
import type { Bridge } from '../../shared/bridge.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { Notice } from '../../shared/kit/notice.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { useScreenNavigation } from '../../shared/screen-navigation.js';
import { useStore } from '../../shared/store.js';
import { useActive } from '../../shared/use-active.js';
import { ConnectionJourney } from '../journey/connection-journey.js';
import { AccountView } from './account-view.js';
import { Arrival } from './arrival.js';
import { ConnectionsContext } from './connections-context.js';
import { ConnectionsView } from './connections-view.js';
import { Overview } from './overview.js';

/** Every saved account: all of them, one of them, or the setup of a connection to come. */
export function ConnectionsSettings({ api }: { api: Bridge }) {
  useUiLocale();
  const [view] = useState(() => new ConnectionsView(api));
  const active = useActive();
  useEffect(() => (active ? view.start() : undefined), [view, active]);
  const navigation = useScreenNavigation();
  useEffect(() => navigation && view.follow(navigation), [view, navigation]);

  const setup = useStore(view, (state) => state.setup);
  const account = useStore(view, ({ saved, account: id }) => saved?.accounts.find((each) => each.id === id));
  // A failure that still stands there must not hide that the list has grown old.
  const error = useStore(view, (state) => [state.error, state.unread].filter(Boolean).join(' '));

  return (
    <ConnectionsContext value={view}>
      <FocusKeeper className="grid scroll-mt-4 gap-4 outline-0">
        {setup ? (
          <Arrival key={`${navigation?.workspace}\n${setup}`}>
            <ConnectionJourney api={api} id={setup} back={view.leaveSetup} />
          </Arrival>
        ) : (
          <>
            <header className="mt-2">
              <p className="text-xs font-medium text-ink-3">{t('YOUR APPS & ACCOUNTS')}</p>
              <h2 className="text-lg font-semibold">{t('Connections')}</h2>
              <p className="text-pretty text-ink-2">{t('Give your assistants access to the services you use.')}</p>
            </header>
            {error && (
              <div className="sticky top-0 z-10 -my-2 bg-surface py-2">
                <Notice tone="bad">{error}</Notice>
              </div>
            )}
            {account ? (
              <Arrival key={account.id}>
                <AccountView account={account} />
              </Arrival>
            ) : (
              <Overview />
            )}
          </>
        )}
      </FocusKeeper>
    </ConnectionsContext>
  );
}
