import { useSyncExternalStore } from 'react';
import type { SettingsSchema } from '../../../contracts/settings/settings.js';
import { type UiLocale, uiLocaleOf } from '../../../contracts/settings/ui-locale.js';

export type UiLanguage = NonNullable<SettingsSchema['uiLanguage']>;

const preferred = (): readonly string[] => globalThis.navigator?.languages ?? ['en'];

/** Only the first language of the computer counts. */
export const resolveUiLocale = (language?: UiLanguage, languages = preferred()): UiLocale =>
  uiLocaleOf(language, languages[0] ?? 'en');

let current = resolveUiLocale();
const listeners = new Set<() => void>();

const subscribe = (listener: () => void) => {
  listeners.add(listener);
  return () => void listeners.delete(listener);
};

/** For dates, numbers and addresses; views that show a text call `useUiLocale` instead. */
export const getUiLocale = (): UiLocale => current;

/** Gives the locale and draws the view again when it changes. */
export const useUiLocale = (): UiLocale => useSyncExternalStore(subscribe, getUiLocale);

export function setUiLanguage(language?: UiLanguage): void {
  const locale = resolveUiLocale(language);
  document.documentElement.lang = locale;
  if (locale === current) return;
  current = locale;
  for (const listener of [...listeners]) listener();
}
