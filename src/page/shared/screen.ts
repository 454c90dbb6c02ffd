import { type ComponentType, createElement, lazy, useState } from 'react';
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
  /** In English, like `title`. */
  label: string;
  /** What the tab shows. It stays as it is while another tab is in front. */
  Panel?: ComponentType<PanelProps>;
  /** In place of a panel: opens above the conversation, to which it leads back. */
  Dialog?: ComponentType<DialogProps>;
}

export interface DialogEntry<Props = object> {
  /** Names the dialog while its content cannot. */
  title: string;
  Dialog: ComponentType<DialogProps & Props>;
}
export type DialogEntries = { readonly [Id in keyof Dialogs]?: DialogEntry<Dialogs[Id]> };

/** What a folder of the page adds to the window. It tells so in its `screen.ts`, and is loaded when it is shown. */
export interface Screen {
  tab?: Tab;
  dialogs?: DialogEntries;
  /** What the screen contributes to other screens. */
  parts?: PartComponents;
}

/** A component whose file is loaded when it is first shown: `lazily(async () => (await import('./x.js')).X)`. */
export function lazily<Props extends object>(load: () => Promise<ComponentType<Props>>): ComponentType<Props> {
  let loaded: ComponentType<Props> | undefined;
  const read = async () => {
    loaded ??= await load();
    return loaded;
  };
  const Waiting = lazy(async () => ({ default: await read() }));
  /** What is here already is drawn at once: React would hold it back as if it had to be loaded. */
  function Lazily(props: Props) {
    const [Content] = useState<ComponentType<Props>>(() => loaded ?? Waiting);
    return createElement(Content, props);
  }
  early.set(Lazily, read);
  return Lazily;
}

const early = new WeakMap<object, () => Promise<unknown>>();

/** Gives a component back that shows another one, so that both can be loaded early. */
export function loadsAs<Shown extends object>(shown: Shown, content: object): Shown {
  const load = early.get(content);
  if (load) early.set(shown, load);
  return shown;
}

/** Loads a component before anybody wants to see it. When that fails, whoever opens it hears of it. */
export const loadEarly = (component: object | undefined): Promise<unknown> | undefined =>
  component &&
  early
    .get(component)?.()
    .catch(() => {});
