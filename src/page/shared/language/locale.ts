import { useSyncExternalStore } from 'react';
import type { SettingsSchema } from '../../../contracts/settings/settings.js';
import { type UiLocale, uiLocaleOf } from '../../../contracts/settings/ui-locale.js';

export type UiLanguage = NonNullable<SettingsSchema['uiLanguage']>;

const preferred = (): readonly string[] => globalThis.navigator?.languages ?? ['en'];

/** Only the first language of the computer counts. */
export const resolveUiLocale = (language?: UiLanguage, languages = preferred()): UiLocale =>
  uiLocaleOf(language, languages[0] ?? 'en');

/** English texts are their own keys. The others are fetched by whoever reads them. */
const textsOf: Record<UiLocale, () => Promise<ReadonlyMap<string, string>>> = {
  en: async () => new Map(),
  'zh-TW': async () => (await import('./zh-tw/index.js')).zhTW,
};

let current: UiLocale = 'en';
let texts: ReadonlyMap<string, string> = new Map();
let wanted: UiLocale = current;
const listeners = new Set<() => void>();

const subscribe = (listener: () => void) => {
  listeners.add(listener);
  return () => void listeners.delete(listener);
};

/** For dates, numbers and addresses; views that show a text call `useUiLocale` instead. */
export const getUiLocale = (): UiLocale => current;

export const getUiText = (english: string): string => texts.get(english) ?? english;

/** Gives the locale and draws the view again when it changes. */
export const useUiLocale = (): UiLocale => useSyncExternalStore(subscribe, getUiLocale);

/** Resolves when the page speaks it. Without its texts, the page stays with the language that it has. */
export async function setUiLanguage(language?: UiLanguage): Promise<void> {
  const locale = resolveUiLocale(language);
  wanted = locale;
  const fetched = await textsOf[locale]().catch(() => undefined);
  if (!fetched || locale !== wanted) return;
  document.documentElement.lang = locale;
  if (locale === current) return;
  current = locale;
  texts = fetched;
  for (const listener of [...listeners]) listener();
}
