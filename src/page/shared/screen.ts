import { type ComponentType, lazy } from 'react';
import type { Bridge } from './bridge.js';
import type { PartComponents } from './parts.js';
import type { Dialogs } from './places.js';

export interface PanelProps {
  api: Bridge;
}

export interface DialogProps extends PanelProps {
  onClose: () => void;
}

export interface Tab {
  id: string;
  /** In English, as is the title below. */
  label: string;
  /** What the tab shows. It stays as it is while another tab is in front. */
  Panel?: ComponentType<PanelProps>;
  /** In place of a panel: opens above the conversation, to which it leads back. */
  Dialog?: ComponentType<DialogProps>;
}

export interface DialogEntry<Props = object> {
  /** Names it while its content cannot. */
  title: string;
  Dialog: ComponentType<DialogProps & Props>;
}
export type DialogEntries = { readonly [Id in keyof Dialogs]?: DialogEntry<Dialogs[Id]> };

/** What a folder of the page adds to the window. It tells so in its `screen.ts`, and is loaded when it is shown. */
export interface Screen {
  tab?: Tab;
  dialogs?: DialogEntries;
  /** What it contributes to other screens. */
  parts?: PartComponents;
}

/** A component whose file is loaded when it is first shown: `lazily(async () => (await import('./x.js')).X)`. */
export const lazily = <Props extends object>(load: () => Promise<ComponentType<Props>>): ComponentType<Props> =>
  lazy(async () => ({ default: await load() }));
