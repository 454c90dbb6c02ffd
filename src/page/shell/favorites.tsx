import { type ComponentType, useMemo } from 'react';
import { useStore } from '../shared/store.js';
import { shortcutAgent } from './root/navigation.js';
import type { Root } from './root/root.js';
import { recencyKey } from './root/state.js';
import type { FavoritesShortcutProps } from './screens.js';

interface Props {
  root: Root;
  Shortcut: ComponentType<FavoritesShortcutProps>;
}

/** The bar below every tab, with one agent at hand. Another workspace gets another bar. */
export function Favorites({ root, Shortcut }: Props) {
  const { store, navigation } = root;
  const agents = useStore(store, (state) => state.agents);
  const favorites = useMemo(() => agents.filter(({ favorite, archived }) => favorite && !archived), [agents]);
  return (
    <Shortcut
      key={useStore(store, recencyKey)}
      agents={favorites}
      selected={useStore(store, shortcutAgent)}
      store={useStore(store, (state) => state.chats)}
      onSelect={(agentId) => navigation.interactWith(agentId)}
      loading={useStore(store, (state) => state.directoryLoading)}
      directoryError={useStore(store, (state) => state.directoryError)}
    />
  );
}
