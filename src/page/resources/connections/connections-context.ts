import { createContext, use } from 'react';
import type { ConnectionsView } from './connections-view.js';

export const ConnectionsContext = createContext<ConnectionsView | undefined>(undefined);

export function useConnections(): ConnectionsView {
  const view = use(ConnectionsContext);
  if (!view) throw new Error('This view belongs into the page of connections.');
  return view;
}
