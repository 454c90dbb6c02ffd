import { type ReactNode, useEffect, useLayoutEffect } from 'react';
import type { Bridge } from '../shared/bridge.js';
import { fileName } from '../shared/file-name.js';
import { setUiLanguage, useUiLocale } from '../shared/language/locale.js';
import { t } from '../shared/language/translate.js';
import type { WindowAddress } from './window-address.js';

interface Props {
  api: Bridge;
  address: WindowAddress;
  children: ReactNode;
}

/** Shows a window in the language that its address names, and keeps it in that of the settings. */
export function LanguageSync({ api, address, children }: Props) {
  const locale = useUiLocale();
  const { view, language } = address;

  useEffect(() => {
    if (view.kind === 'preview') document.title = `${fileName(view.path)} — ${t('Output')}`;
  }, [view, locale]);

  // Before anything is painted: a lock window never shows the other language for a moment.
  useLayoutEffect(() => {
    setUiLanguage(language);
    if (view.kind === 'main') return; // it reads the settings, and follows them by itself
    return api.onSettingsChanged(({ uiLanguage }) => setUiLanguage(uiLanguage));
  }, [api, view, language]);

  return children;
}
