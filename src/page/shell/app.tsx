import { CircleAlert } from 'lucide-react';
import { type ReactNode, useEffect, useLayoutEffect, useState } from 'react';
import { createChats } from '../chat/create-chats.js';
import type { Bridge } from '../shared/bridge.js';
import { setUiLanguage, useUiLocale } from '../shared/language/locale.js';
import { t } from '../shared/language/translate.js';
import type { Screen } from '../shared/screen.js';
import { useStore } from '../shared/store.js';
import { type Registry, register } from './registry.js';
import { Root } from './root/root.js';
import { Shell } from './shell.js';

/** A popover is no reason to wait: it closes as soon as the user turns to something else. */
const isDialogOpen = () =>
  document.querySelector('[role=alertdialog], [role=dialog]:not([data-radix-popper-content-wrapper] *)') !== null;

/** The answers come soon, since the window has asked already. A frame without them would be drawn for nothing. */
const PATIENCE_MS = 100;

/** Resolves when the page of the main window has something to show, in its language. */
export async function openApp(api: Bridge, screens: readonly Screen[]): Promise<ReactNode> {
  const registry = register(screens);
  const root = new Root(api, { registry, createChats, window, isDialogOpen });
  root.start();
  await Promise.race([root.opened, new Promise((resolve) => setTimeout(resolve, PATIENCE_MS))]);
  await setUiLanguage(root.store.state.settings?.uiLanguage);
  return <App root={root} registry={registry} />;
}

function App({ root, registry }: { root: Root; registry: Registry }) {
  useUiLocale();
  const fatalError = useStore(root.store, (state) => state.fatalError);
  const settings = useStore(root.store, (state) => state.settings);
  const language = settings?.uiLanguage;
  const isRead = settings !== undefined;
  const [isSpoken, setSpoken] = useState(isRead); // before anything is painted in another one
  useLayoutEffect(() => {
    if (isRead) void setUiLanguage(language).then(() => setSpoken(true));
  }, [isRead, language]);

  const canBeUsed = isRead && isSpoken;
  useEffect(() => {
    if (canBeUsed) requestAnimationFrame(() => setTimeout(() => performance.mark('can be used'))); // for the measures
  }, [canBeUsed]);

  if (fatalError) return <Failed error={fatalError} />;
  if (settings && isSpoken) return <Shell root={root} settings={settings} registry={registry} />;
  return (
    <p role="status" className="grid h-dvh animate-late place-items-center text-ink-2">
      {t('Opening your workspace…')}
    </p>
  );
}

function Failed({ error }: { error: string }) {
  // The page may outlive its window's being hidden or covered: whoever comes back gets a fresh start.
  useEffect(() => {
    const onShown = () => document.visibilityState === 'visible' && location.reload();
    const ended = new AbortController();
    for (const event of ['visibilitychange', 'focus']) {
      window.addEventListener(event, onShown, { signal: ended.signal }); // the first one comes up from the document
    }
    return () => ended.abort();
  }, []);
  return (
    <main role="alert" className="grid h-dvh place-content-center justify-items-center gap-2 p-12 text-center">
      <CircleAlert aria-hidden className="size-6 text-bad-ink" strokeWidth={1.75} />
      <h1 className="text-lg font-semibold">{t('Unable to open workspace')}</h1>
      <p className="max-w-110 text-pretty wrap-anywhere text-ink-2">{error}</p>
    </main>
  );
}
