import { type ComponentType, useMemo } from 'react';
import type { Parts } from '../shared/parts.js';
import { useStore } from '../shared/store.js';
import { recencyKey } from '../shared/workspace.js';
import { shortcutAgent } from './root/navigation.js';
import type { Root } from './root/root.js';

interface Props {
  root: Root;
  Shortcut: ComponentType<Parts['FavoritesShortcut']>;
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
      onSelect={(agentId) => navigation.interactWith(agentId)}
      loading={useStore(store, (state) => state.directoryLoading)}
      directoryError={useStore(store, (state) => state.directoryError)}
    />
  );
}
