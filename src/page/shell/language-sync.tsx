import { type ReactNode, useEffect } from 'react';
import { fileName } from '../../contracts/file-name.js';
import type { Bridge } from '../shared/bridge.js';
import { setUiLanguage, useUiLocale } from '../shared/language/locale.js';
import { t } from '../shared/language/translate.js';
import type { WindowAddress } from './window-address.js';

interface Props {
  api: Bridge;
  address: WindowAddress;
  children: ReactNode;
}

/** Keeps a window in the language of the settings. */
export function LanguageSync({ api, address, children }: Props) {
  const locale = useUiLocale();
  const { view } = address;

  useEffect(() => {
    if (view.kind === 'preview') document.title = `${fileName(view.path)} — ${t('Output')}`;
  }, [view, locale]);

  useEffect(() => {
    if (view.kind === 'main') return; // it reads the settings, and follows them by itself
    return api.onSettingsChanged(({ uiLanguage }) => void setUiLanguage(uiLanguage));
  }, [api, view]);

  return children;
}
