import '@fontsource-variable/inter/index.css';
import './shell/styles.css';
import './shared/schemas.js';
import type { ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { APPLICATION_NAME } from '../contracts/application.js';
import { screens } from './screens.js';
import { type Bridge, createBridge, type HostObject } from './shared/bridge.js';
import { TooltipProvider } from './shared/kit/tooltip.js';
import { setUiLanguage } from './shared/language/locale.js';
import { PartsContext } from './shared/parts.js';
import { loadEarly } from './shared/screen.js';
import { openApp } from './shell/app.js';
import { DesktopSecurity } from './shell/desktop-security.js';
import { LanguageSync } from './shell/language-sync.js';
import { register } from './shell/registry.js';
import { readAddress, type WindowAddress } from './shell/window-address.js';

const AFTER_START_MS = 2_000;

declare global {
  var ruravo: HostObject;
}

document.title = APPLICATION_NAME;
const api = createBridge(globalThis.ruravo);
const address = readAddress(location.hash);
const root = document.getElementById('root');
if (!root) throw new Error('The page has no element to draw into.');
void openView(address, api).then((view) =>
  createRoot(root).render(
    <LanguageSync api={api} address={address}>
      <TooltipProvider>{view}</TooltipProvider>
    </LanguageSync>,
  ),
);

if (address.view.kind === 'main') {
  // Nearly every start leads to a conversation: its screen and the bar below load while the host answers, not later.
  void import('./chat/ask-chat.js');
  void import('./chat/favorites/favorites-shortcut.js');
  // What is said of a file that a new version has replaced has to be here by then.
  void import('./shell/failed-dialog.js');
  // Without a limit, a browser that has nothing to draw may call it idle only when the user goes on.
  setTimeout(() => requestIdleCallback(() => void loadScreens(), { timeout: 1_000 }), AFTER_START_MS);
}

// A hundred kilobytes of rules, for systems without a Chinese font. Nothing waits for them.
void import('@fontsource-variable/noto-sans-tc/index.css');

/**
 * Whoever goes to another tab or opens a dialog or a report for the first time finds it ready. One at a time: nobody waits
 * for it.
 */
async function loadScreens(): Promise<void> {
  for (const { tab } of screens) await loadEarly(tab?.Panel ?? tab?.Dialog);
  for (const { dialogs = {} } of screens) for (const { Dialog } of Object.values(dialogs)) await loadEarly(Dialog);
  for (const { parts = {} } of screens) for (const part of Object.values(parts)) await loadEarly(part);
}

/** Every window loads this same page. Its texts come first: a lock window never shows the other language for a moment. */
async function openView({ view, language }: WindowAddress, api: Bridge): Promise<ReactNode> {
  if (view.kind === 'main') return openApp(api, screens);
  await setUiLanguage(language);
  if (view.kind === 'lock') return <DesktopSecurity api={api} unlock={view.unlock} />;
  const { parts } = register(screens);
  const { OutputPage } = parts;
  return (
    OutputPage && (
      <PartsContext value={parts}>
        <OutputPage api={api} path={view.path} />
      </PartsContext>
    )
  );
}
