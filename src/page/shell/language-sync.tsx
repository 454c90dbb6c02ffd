import { type ReactNode, useEffect, useLayoutEffect } from 'react';
import type { Bridge } from '../shared/bridge.js';
import { setUiLanguage, useUiLocale } from '../shared/language/locale.js';
import { t } from '../shared/language/translate.js';
import { fileName, type WindowAddress } from './window-address.js';

interface Props {
  api: Bridge;
  address: WindowAddress;
  children: ReactNode;
}

/** Keeps the window in the language of the settings. */
export function LanguageSync({ api, address, children }: Props) {
  const locale = useUiLocale();
  const { view, language } = address;

  useEffect(() => {
    if (view.kind === 'preview') document.title = `${fileName(view.path)} — ${t('Output')}`;
  }, [view, locale]);

  // Before anything is painted: a lock window never shows the other language for a moment.
  useLayoutEffect(() => {
    let current = true; // until something newer than the answer below is known
    const unsubscribe = api.onSettingsChanged((settings) => {
      current = false;
      setUiLanguage(settings.uiLanguage);
    });
    setUiLanguage(language);
    if (view.kind === 'main') {
      api.invoke('settings.get', {}).then(
        (answer) => current && answer.ok && setUiLanguage(answer.data.uiLanguage),
        () => {}, // the page root reads the same settings and tells of the failure
      );
    }
    return () => {
      current = false;
      unsubscribe();
    };
  }, [api, view, language]);

  return children;
}
