import { CircleAlert } from 'lucide-react';
import { useEffect, useLayoutEffect, useState } from 'react';
import { createChats } from '../chat/create-chats.js';
import type { Bridge } from '../shared/bridge.js';
import { setUiLanguage, useUiLocale } from '../shared/language/locale.js';
import { t } from '../shared/language/translate.js';
import type { Screen } from '../shared/screen.js';
import { useStore } from '../shared/store.js';
import { register } from './registry.js';
import { Root } from './root/root.js';
import { Shell } from './shell.js';

/** A popover is no reason to wait: it closes as soon as the user turns to something else. */
const isDialogOpen = () =>
  document.querySelector('[role=alertdialog], [role=dialog]:not([data-radix-popper-content-wrapper] *)') !== null;

/** The page of the main window. */
export function App({ api, screens }: { api: Bridge; screens: readonly Screen[] }) {
  useUiLocale();
  const [registry] = useState(() => register(screens));
  const [root] = useState(() => new Root(api, { registry, createChats, window, isDialogOpen }));
  useLayoutEffect(() => root.start(), [root]); // what it asks is on its way while the first frame is painted
  const fatalError = useStore(root.store, (state) => state.fatalError);
  const settings = useStore(root.store, (state) => state.settings);
  const language = settings?.uiLanguage;
  const isRead = settings !== undefined;
  const [isSpoken, setSpoken] = useState(false); // before anything is painted in another one
  useLayoutEffect(() => {
    if (isRead) void setUiLanguage(language).then(() => setSpoken(true));
  }, [isRead, language]);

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
