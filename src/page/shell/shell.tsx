import { X } from 'lucide-react';
import { Suspense } from 'react';
import type { SettingsSchema } from '../../contracts/settings/settings.js';
import { ask } from '../shared/chat-target.js';
import { Boundary } from '../shared/kit/boundary.js';
import { IconButton } from '../shared/kit/icon-button.js';
import { Notice } from '../shared/kit/notice.js';
import { Tabs } from '../shared/kit/tabs.js';
import { t } from '../shared/language/translate.js';
import { useStore } from '../shared/store.js';
import { AgentsTab } from './agents-tab.js';
import { ChatTab } from './chat-tab.js';
import { Contexts } from './contexts.js';
import { Dialogs } from './dialogs.js';
import { Favorites } from './favorites.js';
import { Header } from './header.js';
import { OutputTab } from './output-tab.js';
import { Panel } from './panel.js';
import type { Root } from './root/root.js';
import type { Screens } from './screens.js';
import { shownTabs } from './tabs.js';

interface Props {
  root: Root;
  settings: SettingsSchema;
  screens: Screens;
}

/** The window once the settings are known: its bar, the tabs, the favourites and the dialogs above them. */
export function Shell({ root, settings, screens }: Props) {
  const { store, api, navigation } = root;
  const tabs = shownTabs(
    screens,
    useStore(store, (state) => state.selected),
  );
  const chosen = useStore(store, (state) => state.tab);
  const tab = tabs.some(({ id }) => id === chosen) ? chosen : 'chat'; // the agent in it may be gone
  const section = useStore(store, (state) => state.resourcesSection);
  const { OutputBrowser, Resources, FavoritesShortcut } = screens;

  return (
    <Contexts root={root} settings={settings} screens={screens}>
      <Tabs value={tab} onChange={(id) => navigation.chooseTab(id)} className="flex h-dvh flex-col">
        <Header api={api} settings={settings} tabs={tabs} />
        <DesktopMessage root={root} />
        <main className="flex min-h-0 flex-1 flex-col">
          {/* The configuration is a dialog above the conversation, to which it leads back. */}
          <Panel
            id="chat"
            shown={tab === 'chat' || tab === 'configuration'}
            onUse={() => navigation.interactWith(ask.id)}
          >
            <ChatTab root={root} screens={screens} />
          </Panel>
          <Panel id="agents" shown={tab === 'agents'} onUse={() => navigation.interactWithSelected()}>
            <AgentsTab root={root} screens={screens} />
          </Panel>
          <Panel id="output" shown={tab === 'output'}>
            {OutputBrowser && <OutputTab root={root} Browser={OutputBrowser} />}
          </Panel>
          <Panel id="connections" shown={tab === 'connections'}>
            {Resources && (
              <Resources
                api={api}
                section={section}
                onSection={(resourcesSection) => store.set({ resourcesSection })}
              />
            )}
          </Panel>
        </main>
        {FavoritesShortcut && <Favorites root={root} Shortcut={FavoritesShortcut} />}
      </Tabs>
      {/* Dialogs stand elsewhere in the document. Here is only what is said when one cannot be shown. */}
      <div className="fixed inset-x-0 bottom-0 z-50">
        <Boundary>
          <Suspense>
            <Dialogs root={root} settings={settings} screens={screens} />
          </Suspense>
        </Boundary>
      </div>
    </Contexts>
  );
}

function DesktopMessage({ root }: { root: Root }) {
  const message = useStore(root.store, (state) => state.desktopMessage);
  if (!message) return null;
  const dismiss = () => root.store.set({ desktopMessage: '' });
  return (
    <div className="border-b border-line px-4 py-2">
      <Notice tone="info" actions={<IconButton icon={X} label={t('Dismiss notification message')} onClick={dismiss} />}>
        {message}
      </Notice>
    </div>
  );
}
