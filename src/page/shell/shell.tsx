import { X } from 'lucide-react';
import type { SettingsSchema } from '../../contracts/settings/settings.js';
import { Boundary } from '../shared/kit/boundary.js';
import { IconButton } from '../shared/kit/icon-button.js';
import { Notice } from '../shared/kit/notice.js';
import { Tabs } from '../shared/kit/tabs.js';
import { t } from '../shared/language/translate.js';
import { useStore } from '../shared/store.js';
import { Contexts } from './contexts.js';
import { Dialogs } from './dialogs.js';
import { Favorites } from './favorites.js';
import { Header } from './header.js';
import { Panel } from './panel.js';
import type { Registry } from './registry.js';
import type { Root } from './root/root.js';
import { StartUp } from './start-up.js';

interface Props {
  root: Root;
  settings: SettingsSchema;
  registry: Registry;
}

/** The window once the settings are known: its bar, the tabs, the favourites and the dialogs above them. */
export function Shell({ root, settings, registry }: Props) {
  const { store, api, navigation } = root;
  const { FavoritesShortcut } = registry.parts;
  const { tabs } = registry;
  const chosen = useStore(store, (state) => state.tab);
  const tab = tabs.find(({ id }) => id === chosen) ?? tabs[0]; // an earlier version may have had others

  return (
    <Contexts root={root} settings={settings} registry={registry}>
      <Tabs value={tab?.id ?? ''} onChange={(id) => navigation.chooseTab(id)} className="flex h-dvh flex-col">
        <Header api={api} settings={settings} tabs={tabs} />
        <DesktopMessage root={root} />
        <main className="flex min-h-0 flex-1 flex-col">
          {tabs.map(({ id, Panel: Content }) => {
            if (!Content) return null;
            // A dialog in place of a panel stands above the conversation, to which it leads back.
            const shown = id === tab?.id || (id === 'chat' && tab?.Dialog !== undefined);
            const content = <Content api={api} />;
            return (
              <Panel key={id} id={id} shown={shown} onUse={() => navigation.interactIn(id)}>
                {id === 'chat' ? <StartUp root={root}>{content}</StartUp> : content}
              </Panel>
            );
          })}
        </main>
        {FavoritesShortcut && <Favorites root={root} Shortcut={FavoritesShortcut} />}
      </Tabs>
      {/* Dialogs stand elsewhere in the document. Here is only what is said when not even their failure can be shown. */}
      <div className="fixed inset-x-0 bottom-0 z-50">
        <Boundary>
          <Dialogs root={root} registry={registry} />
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
