import { type ComponentType, useEffect } from 'react';
import { focusTab } from '../shared/focus-tab.js';
import type { DialogProps } from '../shared/screen.js';
import { useStore } from '../shared/store.js';
import { DialogLayer } from './dialog-layer.js';
import type { Registry } from './registry.js';
import type { Root } from './root/root.js';

interface Props {
  root: Root;
  registry: Registry;
}

/** The dialogs above every screen, the one opened last on top. */
export function Dialogs({ root, registry }: Props) {
  const { store, api, navigation } = root;
  const open = useStore(store, (state) => state.dialogs);
  const chosen = useStore(store, (state) => state.tab);
  const tab = registry.tabs.find(({ id }) => id === chosen);
  const leaveTab = () => store.set({ tab: 'chat' });
  const isTabOpen = tab?.Dialog !== undefined;
  useEffect(() => {
    if (isTabOpen) return () => void setTimeout(focusTab); // after the dialog has given the focus back
  }, [isTabOpen]);
  return (
    <>
      {open.map(({ id, target, number }) => {
        const { title = '', Dialog } = registry.dialogs[id] ?? {};
        const Content = Dialog as ComponentType<DialogProps>; // `Navigation.open` has seen to it that the target fits
        const close = () => navigation.closeDialog(id);
        return (
          <DialogLayer key={number} title={title} onClose={close}>
            <Content api={api} onClose={close} {...target} />
          </DialogLayer>
        );
      })}
      {tab?.Dialog && (
        <DialogLayer title={tab.label} onClose={leaveTab}>
          <tab.Dialog api={api} onClose={leaveTab} />
        </DialogLayer>
      )}
    </>
  );
}
