import type { SettingsSchema } from './settings.js';

export type UiLocale = 'en' | 'zh-TW';

/** Whatever kind of Chinese the computer speaks, it gets the one that we have. */
export function uiLocaleOf(chosen: SettingsSchema['uiLanguage'], computer: string): UiLocale {
  if (chosen && chosen !== 'system') return chosen;
  return /^zh(-|$)/i.test(computer) ? 'zh-TW' : 'en';
}
