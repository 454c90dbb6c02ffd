import type { UiLocale } from '../../contracts/settings/ui-locale.js';
import { getUiLocale } from './language/locale.js';

/** To make one takes as long as to use it a hundred times. */
const formats = new Map<UiLocale, Intl.DateTimeFormat>();

/** A moment on the clock of the reader. */
export function localTime(iso: string): string {
  const locale = getUiLocale();
  const format = formats.get(locale) ?? new Intl.DateTimeFormat(locale, { dateStyle: 'medium', timeStyle: 'short' });
  formats.set(locale, format);
  return format.format(new Date(iso));
}
